import QtQuick
import Quillmark.Toolkit

// A switch for a setting, with its text on the left. The whole row can be pressed. Like a check box, it does not change
// `checked` itself.
CheckField {
    id: control

    implicitWidth: 240
    leftPadding: Theme.inset

    contentItem: Label { text: control.text; rightPadding: 40 + Theme.inset; wrapMode: Text.Wrap; maximumLineCount: 2 }

    indicator: Rectangle {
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
}
