import QtQuick
import QtQuick.Templates as T
import Quillmark.Toolkit

// Base of the buttons in the sidebar and its panels: a square icon, an optional label next to it, and a command or a
// flyout. A press does not change `checked`, but emits `edited`.
IconButton {
    id: control

    property T.Popup flyout: null      // opened by a press if there is no command
    property string label              // the visible text; `text` is the accessible name and the tool tip
    property real iconScale: 1
    property point iconOffset
    readonly property real side: Math.min(availableWidth, availableHeight)

    signal edited(bool value)

    implicitWidth: label === "" ? implicitHeight : leftPadding + 24 + font.pixelSize + words.implicitWidth + rightPadding
    padding: 10
    font { family: Theme.family; pixelSize: Theme.body }
    hintText: label === "" ? text : ""
    Accessible.name: text === "" ? label : text
    Accessible.description: ""
    onClicked: {
        edited(!checked)
        if (!command)
            flyout?.open()
    }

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
}
