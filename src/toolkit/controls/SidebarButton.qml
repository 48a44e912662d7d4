import QtQuick
import Quillmark.Toolkit

// An action in the sidebar or in one of its panels. An arrow indicates that it opens another panel.
CanvasVisualBase {
    id: control

    property bool showArrow: false

    Item { // as large as the visible part of the icon
        objectName: "arrow"
        x: control.width - control.rightPadding - width
        y: (control.height - height) / 2
        width: 6
        height: 6
        visible: control.showArrow
        IconPresenter { anchors.centerIn: parent; name: "ArrowRight"; size: Theme.iconSmall; color: control.ink }
    }
}
