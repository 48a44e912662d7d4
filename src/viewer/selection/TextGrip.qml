import QtQuick
import Quillmark.Toolkit

// Draggable grip at one end of selected text.
Item {
    id: grip

    property point end // end of the bar, at the character's edge farther from the knob
    // Local units per device-independent pixel. The item is 44 pixels wide, so that fingers can hit it.
    readonly property real pixel: width / 44
    readonly property point offset: Qt.point(end.x - width / 2, end.y - height / 2)

    Rectangle {
        x: (grip.width - width) / 2
        y: grip.height / 2
        width: 2 * grip.pixel
        height: Math.hypot(grip.offset.x, grip.offset.y)
        transformOrigin: Item.Top
        rotation: Math.atan2(-grip.offset.x, grip.offset.y) * 180 / Math.PI
        color: Theme.selection
    }
    Knob { place: Qt.point(grip.width / 2, grip.height / 2); pixel: grip.pixel; size: 15; fill: Theme.selection }
}
