import QtQuick
import QtQuick.Templates as T
import Quillmark.Toolkit

// A check box. For settings that take effect immediately, use Toggle. A press emits `edited`, but does not change
// `checked` itself.
T.CheckBox {
    id: control

    // Runs when the check box is pressed. The check box is disabled while the command cannot run.
    property alias command: runner.command
    property alias commandParameter: runner.parameter

    signal edited(bool value)

    implicitWidth: Math.ceil(implicitContentWidth) + leftPadding + rightPadding
    implicitHeight: Theme.control
    leftPadding: Theme.inset + 22 + Theme.inset
    rightPadding: Theme.inset
    enabled: runner.canExecute
    opacity: DisabledLook.opacity
    nextCheckState: () => checkState
    onClicked: {
        edited(!checked)
        runner.execute()
    }

    ButtonCommand { id: runner }

    contentItem: Label { text: control.text }

    indicator: Rectangle {
        x: Theme.inset
        anchors.verticalCenter: parent?.verticalCenter
        width: 22
        height: 22
        radius: 6
        color: control.checkState === Qt.Unchecked ? "transparent" : Theme.accent
        border { width: control.checkState === Qt.Unchecked ? 2 : 0; color: Theme.outline }
        IconPresenter {
            anchors.centerIn: parent
            visible: control.checkState !== Qt.Unchecked
            name: control.checkState === Qt.PartiallyChecked ? "Remove" : "Done"
            size: 16
            color: Theme.accentInk
        }
    }

    background: Rectangle {
        radius: Theme.radius
        color: control.down ? Theme.pressed : control.hovered ? Theme.hover : "transparent"
        FocusRing { visible: control.visualFocus }
    }
}
