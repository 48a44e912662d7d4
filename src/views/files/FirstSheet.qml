import QtQuick
import Quillmark.Toolkit
import Quillmark.Views

// What lies on the desk before anything was opened: a sheet of paper that somebody has begun to write on.
Item {
    implicitWidth: 240
    implicitHeight: 340

    Repeater { // a small shadow
        model: 5
        Rectangle { required property int index; anchors { fill: parent; margins: -index; topMargin: 1 - index; bottomMargin: -1 - index } radius: 2 + index; color: Theme.shade }
    }
    Rectangle { anchors.fill: parent; color: Theme.paper }
    InkWord { x: 44; y: 90 }
}
