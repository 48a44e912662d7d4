import QtQuick
import QtQuick.Templates as T
import Quillmark.Toolkit

// A square button with an icon. `text` is its name: read aloud, and shown while pointer or finger rests on it. Checked,
// it lies on the accent.
T.Button {
    id: control

    // Runs when pressed; while it cannot, neither can the button.
    property alias command: runner.command
    property alias commandParameter: runner.parameter
    property color ink: checked ? Theme.accentSoftInk : Theme.text
    property real iconSize: Theme.icon
    property real radius: Theme.radius // half the height where the sheet behind it is as round
    property alias hintBeside: hint.beside // for buttons below each other
    property alias hintText: hint.text

    implicitWidth: Theme.control
    implicitHeight: Theme.control
    enabled: runner.canExecute
    opacity: Look.opacity
    Accessible.description: checked ? "on" : "" // screen readers keep the state of a button to themselves
    onClicked: runner.execute()

    ButtonCommand { id: runner }

    contentItem: Item {
        IconPresenter { anchors.centerIn: parent; name: control.icon.name; size: control.iconSize; color: control.ink }
    }

    background: Rectangle {
        radius: control.radius
        color: control.checked ? Theme.accentSoft : Theme.accentSoftOff
        Behavior on color { ColorAnimation { duration: Theme.quick } }

        Rectangle {
            anchors.fill: parent
            radius: parent.radius
            color: control.down ? Theme.pressed : control.hovered ? Theme.hover : "transparent"
        }
        FocusRing { radius: control.radius + 1; visible: control.visualFocus }
    }

    Hint { id: hint; text: control.text }
}
