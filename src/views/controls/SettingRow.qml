import QtQuick
import Quillmark.Toolkit

// Row with the name of a setting, and its control at the end.
Item {
    property alias text: label.text
    default property alias control: place.data

    implicitWidth: 240
    implicitHeight: Theme.control + Theme.gap

    Label {
        id: label
        anchors {
            left: parent.left
            leftMargin: Theme.inset
            right: place.left
            rightMargin: Theme.inset
            verticalCenter: parent.verticalCenter
        }
        wrapMode: Text.Wrap
        maximumLineCount: 2
    }
    Row { id: place; anchors { right: parent.right; rightMargin: Theme.inset; verticalCenter: parent.verticalCenter } }
}
