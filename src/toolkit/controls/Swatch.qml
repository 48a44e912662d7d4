import QtQuick
import QtQuick.Templates as T
import Quillmark.Toolkit

// A button for a color. The pressable area is larger than the visible disc. `checked` marks the current color, and is
// not changed by a press.
T.RadioButton {
    id: control

    property color value: "black"

    implicitWidth: Theme.control
    implicitHeight: Theme.control
    checkable: false
    autoExclusive: false
    Accessible.checkable: true
    Accessible.checked: checked

    background: Item {
        Rectangle {
            anchors.centerIn: parent
            width: 36
            height: 36
            radius: 18
            color: control.down ? Theme.pressed : control.hovered ? Theme.hover : "transparent"
            border { width: control.checked ? 2 : 0; color: Theme.accent }
        }
        Rectangle {
            anchors.centerIn: parent
            width: 28
            height: 28
            radius: 14
            color: control.value
            border { width: 1; color: Theme.dark ? "#55ffffff" : "#33000000" } // makes a white disc visible on a white background
        }
        FocusRing { anchors.margins: 0; radius: width / 2; visible: control.visualFocus }
    }

    ButtonToolTip { text: control.text }
}
