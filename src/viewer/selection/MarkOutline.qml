import QtQuick
import QtQuick.Shapes
import Quillmark.Toolkit

// Animated dashed outline of a selected text mark. The animation stops after ten seconds.
Item {
    id: outline

    property real pixel: 1 // local units per device-independent pixel
    property list<var> quads

    Shape {
        ShapePath {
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
                loops: 20 // limited, because each frame redraws the whole window
                running: outline.Window.active
            }
        }
    }
}
