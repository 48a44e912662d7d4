import QtQuick
import Quillmark.Toolkit

// A region of a page that has its own scale for measurements.
Rectangle {
    id: region

    required property string title
    required property string ratio
    property real pixel: 1 // local units per device-independent pixel

    color: Qt.alpha(Theme.selection, 0.06)
    border { width: pixel; color: Theme.selection }

    Rectangle {
        x: Theme.gap * region.pixel
        y: x
        width: text.width + 2 * Theme.gap
        height: text.height + 2 * Theme.tight
        scale: region.pixel
        transformOrigin: Item.TopLeft
        radius: Theme.radius
        color: Qt.alpha(Theme.raised, 0.9)

        Column {
            id: text
            anchors.centerIn: parent
            Label { text: region.title; font.weight: Font.DemiBold }
            Label { text: region.ratio }
        }
    }
}
