import QtQuick
import Quillmark.Toolkit

// A round toggle button with an icon, such as the pin of a panel. Looks the same when it is disabled.
CanvasVisualBase {
    id: control

    implicitWidth: Theme.control
    padding: 0
    iconScale: 0.45
    opacity: 1
    Accessible.checkable: true
    Accessible.checked: checked

    background: Rectangle {
        radius: Math.min(width, height) / 2
        color: Theme.accentSoft
        opacity: control.down ? (control.checked ? 0.35 : 1) : control.checked ? 1 : control.hovered ? 0.35 : 0
        Behavior on opacity { NumberAnimation { duration: Theme.quick } }
    }
    FocusRing { anchors.margins: 0; radius: width / 2; visible: control.visualFocus }
}
