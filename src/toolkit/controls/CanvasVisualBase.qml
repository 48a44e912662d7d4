import QtQuick
import QtQuick.Templates as T
import Quillmark.Toolkit

// Base of the buttons in the sidebar and its panels: a square icon, an optional label next to it, and a command or a
// flyout. A press does not change `checked`, but emits `edited`.
T.Button {
    id: control

    // Runs when the button is pressed. The button is disabled while the command cannot run. Without a command, a press
    // opens the flyout.
    property alias command: runner.command
    property alias commandParameter: runner.parameter
    property T.Popup flyout: null
    property string label              // the visible text; `text` is the accessible name and the tool tip
    property real iconScale: 1
    property point iconOffset
    property color ink: checked ? Theme.accentSoftInk : Theme.text
    readonly property real side: Math.min(availableWidth, availableHeight)

    signal edited(bool value)

    implicitWidth: label === "" ? implicitHeight : leftPadding + 24 + font.pixelSize + words.implicitWidth + rightPadding
    implicitHeight: Theme.control
    padding: 10
    enabled: runner.canExecute
    opacity: DisabledLook.opacity
    font { family: Theme.family; pixelSize: Theme.body }
    Accessible.name: text === "" ? label : text
    onClicked: {
        edited(!checked)
        command ? runner.execute() : flyout?.open()
    }

    ButtonCommand { id: runner }

    // qmllint disable deferred-property-id
    // The linter would warn that the `id` below prevents Qt from creating this item later. That is no disadvantage here.
    contentItem: Item {
        IconPresenter {
            objectName: "icon"
            x: (control.label === "" ? (parent.width - size) / 2 : (control.side - size) / 2) + control.iconOffset.x
            y: (control.side - size) / 2 + control.iconOffset.y
            name: control.icon.name
            size: control.side * control.iconScale
            color: control.ink
        }
        Label {
            id: words
            objectName: "label"
            x: control.side + control.font.pixelSize
            width: parent.width - x
            height: parent.height
            visible: text !== ""
            text: control.label
            color: control.ink
            font.weight: control.checked ? Font.DemiBold : Font.Normal
        }
    }

    // qmllint enable deferred-property-id
    background: Rectangle {
        radius: Theme.radius
        color: control.checked ? Theme.accentSoft : Theme.accentSoftOff
        Behavior on color { ColorAnimation { duration: Theme.quick } }

        Rectangle {
            anchors.fill: parent
            radius: parent.radius
            color: control.down ? Theme.pressed : control.hovered ? Theme.hover : "transparent"
        }
        FocusRing { visible: control.visualFocus }
    }

    ButtonToolTip { text: control.label === "" ? control.text : "" }
}
