import QtQuick
import Quillmark.Toolkit

// The top of a panel: its name, and at the right what concerns the whole panel.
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
