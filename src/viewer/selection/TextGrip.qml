import QtQuick
import Quillmark.Toolkit

// Hangs at one end of selected text, to be dragged.
Item {
    id: grip

    property point end // of the bar: where the letter ends above
    readonly property real pixel: width / 44 // a finger's room; what shows is smaller
    readonly property point way: Qt.point(end.x - width / 2, end.y - height / 2)

    Rectangle {
        x: (grip.width - width) / 2
        y: grip.height / 2
        width: 2 * grip.pixel
        height: Math.hypot(grip.way.x, grip.way.y)
        transformOrigin: Item.Top
        rotation: Math.atan2(-grip.way.x, grip.way.y) * 180 / Math.PI
        color: Theme.selection
    }
    Knob { place: Qt.point(grip.width / 2, grip.height / 2); pixel: grip.pixel; size: 15; fill: Theme.selection }
}
