import QtQuick
import Quillmark.Toolkit

// A horizontal line between groups, or a vertical one if `standing` is true.
Rectangle {
    property bool standing: false

    implicitWidth: 1
    implicitHeight: 1
    width: standing ? 1 : (parent?.width ?? 0)
    height: standing ? Theme.wide : 1
    color: Theme.line
}
