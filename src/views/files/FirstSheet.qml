import QtQuick
import Quillmark.Toolkit
import Quillmark.Views

// What lies on the desk before anything was opened: a sheet of paper that somebody has begun to write on.
Item {
    id: sheet

    property real unit: 1 // drawn larger, not scaled: that would blur the ink

    implicitWidth: 240 * unit
    implicitHeight: 340 * unit

    SheetShadow { anchors.fill: parent; elevation: 0.6; radius: 2; color: Theme.shade }
    Rectangle { anchors.fill: parent; color: Theme.paper }
    InkWord {
        x: 37 * sheet.unit
        y: 82 * sheet.unit
        width: implicitWidth * sheet.unit
        height: implicitHeight * sheet.unit
        turn: sheet.rotation
    }
}
