import QtQuick
import Quillmark.Toolkit

// Hangs at one end of selected text, to be dragged.
Item {
    Rectangle {
        anchors { fill: parent; margins: parent.width * 0.2 }
        radius: width / 2
        color: Theme.selection
        border { width: parent.width * 0.08; color: Theme.paper }
    }
}
