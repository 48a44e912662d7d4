import QtQuick
import QtQuick.Templates as T
import Quillmark.Toolkit

// What the buttons of the sidebar and its panels have in common: an icon in a square as high as the button, words beside it if there are
// any, and what a press does. `checked` is only shown: a press asks through `edited`, or runs the command.
T.Button {
    id: control

    // Runs when pressed; while it cannot, neither can the button. Without one, a press opens the flyout.
    property alias command: runner.command
    property alias commandParameter: runner.parameter
    property T.Popup flyout: null
    property string label              // `text` is only read aloud and shown on hover
    property real iconScale: 1
    property point iconOffset
    property color ink: checked ? Theme.accentSoftInk : Theme.text
    readonly property real side: Math.min(availableWidth, availableHeight)

    signal edited(bool value)

    implicitWidth: label === "" ? implicitHeight : leftPadding + 24 + font.pixelSize + words.implicitWidth + rightPadding
    implicitHeight: Theme.control
    padding: 10
    enabled: runner.canExecute
    opacity: Look.opacity
    font { family: Theme.family; pixelSize: Theme.body }
    Accessible.name: text === "" ? label : text
    onClicked: {
        edited(!checked)
        command ? runner.execute() : flyout?.open()
    }

    ButtonCommand { id: runner }

    // qmllint disable deferred-property-id
    contentItem: Item { // every button needs its content at once, so that the name inside costs nothing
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

    Hint { text: control.label === "" ? control.text : "" }
}
