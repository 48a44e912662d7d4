import QtQuick
import Quillmark.Toolkit

// An action of the sidebar or of a panel in it. The arrow says that it leads to a further panel.
CanvasVisualBase {
    id: control

    property bool showArrow: false

    Item { // as large as what can be seen of the icon
        objectName: "arrow"
        x: control.width - control.rightPadding - width
        y: (control.height - height) / 2
        width: 6
        height: 6
        visible: control.showArrow
        IconPresenter { anchors.centerIn: parent; name: "ArrowRight"; size: Theme.iconSmall; color: control.ink }
    }
}
