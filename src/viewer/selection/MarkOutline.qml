import QtQuick
import QtQuick.Shapes
import Quillmark.Toolkit

// Dashes that run around the lines of a selected text mark, for ten seconds.
Item {
    id: outline

    property real pixel: 1 // the size of a view pixel
    property list<var> quads

    Shape {
        ShapePath {
            id: path
            strokeColor: Theme.selection
            strokeWidth: 2 * outline.pixel
            strokeStyle: ShapePath.DashLine
            dashPattern: [2, 3]
            fillColor: "transparent"
            PathMultiline { paths: outline.quads }
            NumberAnimation on dashOffset {
                from: 0
                to: 5
                duration: 500
                loops: 20 // each step draws the whole window, and one may read on for an hour
                running: outline.Window.active
            }
        }
    }
}
