import QtQuick
import QtQuick.Shapes
import Quillmark.Toolkit

// What lies on the desk before anything was opened: a sheet of paper that somebody has begun to write on.
Item {
    implicitWidth: 240
    implicitHeight: 340

    SheetShadow { anchors.fill: parent; elevation: 0.6; radius: 2; color: Theme.shade }
    Rectangle { anchors.fill: parent; color: Theme.paper }
    Shape {
        x: 44
        y: 90

        ShapePath {
            strokeColor: Theme.selection
            strokeWidth: 3
            fillColor: "transparent"
            capStyle: ShapePath.RoundCap
            joinStyle: ShapePath.RoundJoin
            PathSvg { path: "M0 44C14 8 30 -4 34 6 38 18 12 52 22 56 34 60 44 24 52 26 60 28 46 54 56 56 66 58 74 30 82 30 90 30 78 54 88 56 100 58 108 34 118 34 126 34 120 52 130 54 138 56 144 50 150 44" }
        }
    }
}
