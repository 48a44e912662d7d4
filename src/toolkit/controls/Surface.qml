import QtQuick
import Quillmark.Toolkit

// Background of panels, pop-ups and dialogs. Its shadow grows with `elevation`.
Rectangle {
    id: surface

    property int elevation: 1 // 1 for panels, 2 above panels, 3 above everything

    color: elevation > 1 ? Theme.raised : Theme.panel
    radius: Theme.radiusPanel

    SheetShadow { z: -1; anchors.fill: parent; elevation: surface.elevation; radius: surface.radius; color: Theme.shade }

    // In dark mode, a border replaces the shadow, which is hardly visible.
    Rectangle {
        anchors.fill: parent
        radius: surface.radius
        color: surface.color
        border { width: Theme.dark ? 1 : 0; color: Theme.line }
    }
}
