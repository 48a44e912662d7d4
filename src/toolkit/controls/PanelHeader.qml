import QtQuick
import Quillmark.Toolkit

// Header of a panel: the title, and on the right the buttons for the whole panel.
Item {
    id: header

    property string title
    default property alias actions: row.data

    implicitWidth: 264
    implicitHeight: Theme.rail

    Label {
        anchors { left: parent.left; leftMargin: Theme.margin; right: row.left; verticalCenter: parent.verticalCenter }
        text: header.title
        font { pixelSize: Theme.title; weight: Font.DemiBold }
        Accessible.role: Accessible.Heading
    }
    Row {
        id: row
        anchors { right: parent.right; rightMargin: Theme.gap - 2; verticalCenter: parent.verticalCenter }
    }
}
