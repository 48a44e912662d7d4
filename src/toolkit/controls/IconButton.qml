import QtQuick
import QtQuick.Templates as T
import Quillmark.Toolkit

// A square button with an icon. `text` is its accessible name and its tool tip.
T.Button {
    id: control

    // Runs when the button is pressed. The button is disabled while the command cannot run.
    property alias command: runner.command
    property alias commandParameter: runner.parameter
    property color ink: checked ? Theme.accentSoftInk : Theme.text
    property real iconSize: Theme.icon
    property real radius: Theme.radius // half the height for a button on a surface with round ends
    property alias hintBeside: hint.beside // shows the tool tip on the left or right, for buttons in a vertical column
    property alias hintText: hint.text

    implicitWidth: Theme.control
    implicitHeight: Theme.control
    enabled: runner.canExecute
    opacity: DisabledLook.opacity
    Accessible.description: checked ? "on" : "" // screen readers do not mention the checked state of a button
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

    ButtonToolTip { id: hint; text: control.text }
}
