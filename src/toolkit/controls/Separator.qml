import QtQuick
import Quillmark.Toolkit

// A line between groups, lying or standing.
Rectangle {
    property bool standing: false

    implicitWidth: 1
    implicitHeight: 1
    width: standing ? 1 : (parent?.width ?? 0)
    height: standing ? Theme.wide : 1
    color: Theme.line
}
