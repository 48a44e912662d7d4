import QtQuick
import QtQuick.Templates as T
import Quillmark.Toolkit

// A scroll bar that becomes wider under the pointer, and is hidden if there is nothing to scroll.
T.ScrollBar {
    id: control

    implicitWidth: 12
    implicitHeight: 12
    padding: hovered || pressed ? 3 : 4.5
    visible: size < 1
    minimumSize: 0.08

    contentItem: Rectangle {
        radius: 3
        color: Theme.outline
        opacity: control.active ? 1 : 0.5
        Behavior on opacity { NumberAnimation { duration: Theme.slow } }
    }
}
