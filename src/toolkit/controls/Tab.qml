import QtQuick
import QtQuick.Templates as T
import Quillmark.Toolkit

// A tab for one of two to four pages of a panel. Tabs are placed next to each other in a Row. `checked` marks the
// current tab, and is not changed by a press.
T.TabButton {
    id: control

    // Runs when the tab is pressed. The tab is disabled while the command cannot run.
    property alias command: runner.command
    property alias commandParameter: runner.parameter

    implicitWidth: contentItem.implicitWidth + 2 * Theme.inset
    implicitHeight: Theme.control
    enabled: runner.canExecute
    opacity: DisabledLook.opacity
    checkable: false
    autoExclusive: false
    onClicked: runner.execute()

    ButtonCommand { id: runner }

    contentItem: Label {
        text: control.text
        color: control.checked ? Theme.text : Theme.textMuted
        font.weight: control.checked ? Font.DemiBold : Font.Normal
        horizontalAlignment: Text.AlignHCenter
    }

    background: Item {
        Rectangle {
            anchors { fill: parent; topMargin: 4; bottomMargin: 4 }
            radius: Theme.radius
            color: control.down ? Theme.pressed : control.hovered && !control.checked ? Theme.hover : "transparent"
            FocusRing { visible: control.visualFocus }
        }
        Rectangle {
            anchors { bottom: parent.bottom; horizontalCenter: parent.horizontalCenter }
            width: control.checked ? control.contentItem.implicitWidth + Theme.gap : 0
            height: 3
            radius: 1.5
            color: Theme.accent
            Behavior on width { NumberAnimation { duration: Theme.normal; easing.type: Theme.easingIn } }
        }
    }
}
