import QtQuick
import Quillmark.Toolkit

// A sheet that lies on something: panels, flyouts, dialogs. The higher, the further its shadow falls.
Rectangle {
    id: surface

    property int elevation: 1 // 1 on the desk, 2 over panels, 3 over everything

    color: elevation > 1 ? Theme.raised : Theme.panel
    radius: Theme.radiusPanel

    Rectangle {
        z: -1
        anchors { fill: parent; topMargin: 2 * surface.elevation; bottomMargin: -2 * surface.elevation }
        radius: surface.radius
        color: "transparent"

        Repeater {
            model: 8 * surface.elevation

            Rectangle {
                required property int index
                readonly property real reach: Math.pow(index, 1.5) / 3 // dense at the sheet, thin further out
                anchors { fill: parent; margins: -reach }
                radius: ((parent as Rectangle)?.radius ?? 0) + reach
                color: Theme.shade
            }
        }
    }

    // Where shadows hardly show, an edge does their work.
    Rectangle {
        anchors.fill: parent
        radius: surface.radius
        color: surface.color
        border { width: Theme.dark ? 1 : 0; color: Theme.line }
    }
}
