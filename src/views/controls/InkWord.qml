import QtQuick
import QtQuick.Shapes
import Quillmark.Toolkit

// A word that somebody writes, as far as the hand has come: from 0 to 1.
Item {
    id: word

    property real progress: 1
    readonly property point tip: Qt.point(hand.x, hand.y) // where the pen stands
    readonly property string strokes: "M0 44C14 8 30 -4 34 6 38 18 12 52 22 56 34 60 44 24 52 26 60 28 46 54 56 56 66 58 74 30 82 30 90 30 78 54 88 56 100 58 108 34 118 34 126 34 120 52 130 54 138 56 144 50 150 44"
    readonly property real length: 345.5 // of the strokes

    implicitWidth: 152
    implicitHeight: 60

    PathInterpolator { id: hand; progress: word.progress; path: Path { PathSvg { path: word.strokes } } }
    Shape {
        visible: word.progress > 0

        ShapePath {
            strokeColor: Theme.selection
            strokeWidth: 3
            fillColor: "transparent"
            capStyle: ShapePath.RoundCap
            joinStyle: ShapePath.RoundJoin
            strokeStyle: word.progress < 1 ? ShapePath.DashLine : ShapePath.SolidLine
            dashPattern: [word.progress * word.length / strokeWidth, word.length] // counted in widths
            PathSvg { path: word.strokes }
        }
    }
}
