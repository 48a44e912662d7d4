import QtQuick
import Quillmark.Toolkit

// A horizontal line between groups, or a vertical one if `isVertical` is true.
Rectangle {
    property bool isVertical: false

    implicitWidth: 1
    implicitHeight: 1
    width: isVertical ? 1 : (parent?.width ?? 0)
    height: isVertical ? Theme.wide : 1
    color: Theme.line
}
