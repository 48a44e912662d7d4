import QtQuick
import Quillmark.Toolkit

// An action of the sidebar or of a panel in it. The arrow says that it leads to a further panel.
CanvasVisualBase {
    id: control

    property bool showArrow: false

    IconPresenter {
        objectName: "arrow"
        x: control.width - control.rightPadding - size
        y: (control.height - size) / 2
        visible: control.showArrow
        name: "ArrowRight"
        size: 6
        color: control.ink
    }
}
