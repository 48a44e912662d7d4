import QtQuick
import QtQuick.Templates as T
import Quillmark.Toolkit

// A setting that is on or off: the words on the left, the switch on the right, the whole row reacts. It shows `checked`,
// and `edited` tells what the user wants instead.
T.CheckBox {
    id: control

    // Runs when pressed; while it cannot, neither can the button.
    property alias command: runner.command
    property alias commandParameter: runner.parameter

    signal edited(bool value)

    implicitWidth: 240
    implicitHeight: Theme.control
    leftPadding: Theme.inset
    rightPadding: Theme.inset
    enabled: runner.canExecute
    opacity: Look.opacity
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
