import QtQuick
import QtQuick.Templates as T
import Quillmark.Toolkit

// A switch for a setting, with its text on the left. The whole row can be pressed. A press emits `edited`, but does not
// change `checked` itself.
T.CheckBox {
    id: control

    // Runs when the switch is pressed. The switch is disabled while the command cannot run.
    property alias command: runner.command
    property alias commandParameter: runner.parameter

    signal edited(bool value)

    implicitWidth: 240
    implicitHeight: Theme.control
    leftPadding: Theme.inset
    rightPadding: Theme.inset
    enabled: runner.canExecute
    opacity: DisabledLook.opacity
    nextCheckState: () => checkState
    onClicked: {
        edited(!checked)
        runner.execute()
    }

    ButtonCommand { id: runner }

    contentItem: Label { text: control.text; rightPadding: 40 + Theme.inset; wrapMode: Text.Wrap; maximumLineCount: 2 }

    Rectangle {
        x: control.width - width - control.rightPadding
        anchors.verticalCenter: parent?.verticalCenter
        width: 40
        height: 24
        radius: 12
        color: control.checked ? Theme.accent : Theme.accentOff
        border { width: control.checked ? 0 : 2; color: Theme.outline }
        Behavior on color { ColorAnimation { duration: Theme.quick } }

        Rectangle {
            x: control.checked ? 20 : 5
            anchors.verticalCenter: parent.verticalCenter
            width: control.checked ? 16 : 14
            height: width
            radius: width / 2
            color: control.checked ? Theme.accentInk : Theme.outline
            Behavior on x { NumberAnimation { duration: Theme.normal; easing.type: Theme.easingIn } }
        }
    }

    background: Rectangle {
        radius: Theme.radius
        color: control.down ? Theme.pressed : control.hovered ? Theme.hover : "transparent"
        FocusRing { visible: control.visualFocus }
    }
}
