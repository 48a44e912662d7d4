import QtQuick
import Quillmark.Toolkit

// Hangs at one end of selected text, to be dragged.
Item {
    id: grip

    Knob { place: Qt.point(grip.width / 2, grip.height / 2); pixel: grip.width / 25; size: 15; color: Theme.selection }
}
