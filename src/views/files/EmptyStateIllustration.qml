import QtQuick
import Quillmark.Toolkit
import Quillmark.Views

// Decoration while no document is open: a sheet of paper with handwriting on it.
Item {
    id: sheet

    // Size factor. `scale` would blur the handwriting.
    property real unit: 1

    implicitWidth: 240 * unit
    implicitHeight: 340 * unit

    SheetShadow { anchors.fill: parent; elevation: 0.6; radius: 2; color: Theme.shade }
    Rectangle { anchors.fill: parent; color: Theme.paper }
    HandwrittenWord {
        x: 37 * sheet.unit
        y: 82 * sheet.unit
        width: implicitWidth * sheet.unit
        height: implicitHeight * sheet.unit
        paperRotation: sheet.rotation
    }
}
