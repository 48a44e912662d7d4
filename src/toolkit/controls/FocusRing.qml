import QtQuick
import Quillmark.Toolkit

// Shows where the keys go. Only for those who use them: a touch or a click shows no ring.
Rectangle {
    anchors { fill: parent; margins: -1 }
    color: "transparent"
    radius: Theme.radius + 1
    border { width: 2; color: Theme.accent }
}
