import QtQuick
import Quillmark.Toolkit

// A sheet that lies on something: panels, flyouts, dialogs. The higher, the further its shadow falls.
Rectangle {
    id: surface

    property int elevation: 1 // 1 on the desk, 2 over panels, 3 over everything

    color: elevation > 1 ? Theme.raised : Theme.panel
    radius: Theme.radiusPanel

    SheetShadow { z: -1; anchors.fill: parent; elevation: surface.elevation; radius: surface.radius; color: Theme.shade }

    // Where shadows hardly show, an edge does their work.
    Rectangle {
        anchors.fill: parent
        radius: surface.radius
        color: surface.color
        border { width: Theme.dark ? 1 : 0; color: Theme.line }
    }
}
