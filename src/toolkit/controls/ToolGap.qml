import QtQuick
import Quillmark.Toolkit

// A vertical line between groups of buttons in a toolbar.
Item {
    implicitWidth: 9
    implicitHeight: Theme.control
    Separator { isVertical: true; x: 4; anchors.verticalCenter: parent.verticalCenter }
}
