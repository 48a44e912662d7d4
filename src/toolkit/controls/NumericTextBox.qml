import QtQuick
import QtQuick.Templates as T
import Quillmark.Toolkit

// A whole number that one rather steps than slides to: copies, page numbers.
T.SpinBox {
    id: control

    implicitWidth: 3 * Theme.control + Theme.gap
    implicitHeight: Theme.control
    leftPadding: Theme.control
    rightPadding: Theme.control
    editable: true
    opacity: enabled ? 1 : 0.4
    validator: IntValidator { bottom: control.from; top: control.to }

    contentItem: TextInput {
        text: control.displayText
        color: Theme.text
        selectionColor: Theme.accent
        selectedTextColor: Theme.accentInk
        font { family: Theme.family; pixelSize: Theme.body }
        horizontalAlignment: Text.AlignHCenter
        verticalAlignment: Text.AlignVCenter
        readOnly: !control.editable
        validator: control.validator
        inputMethodHints: Qt.ImhDigitsOnly
        renderType: Text.NativeRendering
    }

    component Step: Rectangle {
        id: step
        property alias sign: icon.name
        property bool active
        implicitWidth: Theme.control
        implicitHeight: Theme.control
        radius: Theme.radius
        color: active ? Theme.pressed : "transparent"
        opacity: enabled ? 1 : 0.4
        IconPresenter { id: icon; anchors.centerIn: parent; size: Theme.iconSmall }
    }
    down.indicator: Step { sign: "Remove"; active: control.down.pressed }
    up.indicator: Step { x: control.width - width; sign: "Add"; active: control.up.pressed }

    background: Rectangle {
        radius: Theme.radius
        color: Theme.field
        border { width: control.activeFocus ? 2 : 1; color: control.activeFocus ? Theme.accent : Theme.outline }
    }
}
