import QtQuick
import Quillmark.Toolkit

// Marks the focused control. Only shown if the focus was moved with the keyboard, not by a touch or a click.
Rectangle {
    anchors { fill: parent; margins: -1 }
    color: "transparent"
    radius: Theme.radius + 1
    border { width: 2; color: Theme.accent }
}
