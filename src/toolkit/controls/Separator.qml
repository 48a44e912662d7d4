import QtQuick
import Quillmark.Toolkit

// A line between groups of controls.
Rectangle {
    property bool isVertical: false

    implicitWidth: 1
    implicitHeight: 1
    width: isVertical ? 1 : (parent?.width ?? 0)
    height: isVertical ? Theme.wide : 1
    color: Theme.line
}
