import QtQuick
import Quillmark.Toolkit

// Handwritten word, drawn up to `progress`, which goes from 0 to 1.
Item {
    id: word

    property real progress: 1
    // Rotation of the paper on which the word is written. It is applied to the path instead of the rendered item,
    // because the software renderer draws rotated items with jagged edges.
    property real paperRotation: 0
    readonly property point tip: Qt.point(hand.x, hand.y) // position of the pen
    readonly property string strokes: "M8 52C22 16 38 4 42 14 46 26 20 60 30 64 42 68 52 32 60 34 68 36 54 62 64 64 74 66 82 "
        + "38 90 38 98 38 86 62 96 64 108 66 116 42 126 42 134 42 128 60 138 62 146 64 152 58 158 52"

    implicitWidth: 166
    implicitHeight: 74

    PathInterpolator { id: hand; progress: word.progress; path: Path { PathSvg { path: word.strokes } } }
    IconStrokes {
        anchors.fill: parent
        rotation: -word.paperRotation
        pathRotation: word.paperRotation
        path: word.strokes
        grid: Qt.size(word.implicitWidth, word.implicitHeight)
        thickness: 3
        color: Theme.selection
        progress: word.progress
    }
}
