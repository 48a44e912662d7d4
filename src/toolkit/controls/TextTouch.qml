import QtQuick
import Quillmark.Toolkit

// What a finger needs in a text that it stands in: two taps or a long press mark a word, and offer what keys do elsewhere.
// And what a slow mouse or pen needs: Qt keeps a long press from the text.
TapHandler {
    id: touch

    readonly property var field: parent // to type one line or several into
    property bool isLong: false

    // Only once the finger has gone: with that, the field puts its caret there.
    function offer() {
        field.selectWord()
        row.canPaste = field.canPaste
        if (row.canPaste || field.length > 0)
            menu.open()
    }

    readonly property Connections _slowPress: Connections {
        target: touch.parent
        function onPressAndHold(press) {
            touch.field.forceActiveFocus(Qt.MouseFocusReason)
            touch.field.cursorPosition = touch.field.positionAt(press.x, press.y)
            press.accepted = false // the release is still to come there
        }
    }
    readonly property Flyout _menu: Flyout {
        id: menu
        objectName: "textMenu"
        parent: touch.parent
        x: touch.point.pressPosition.x - width / 2
        y: touch.point.pressPosition.y - height - Theme.wide
        padding: Theme.tight

        // qmllint disable unqualified
        component Entry: PushButton {
            quiet: true
            focusPolicy: Qt.NoFocus // what is marked stays so
        }
        // qmllint enable unqualified

        Row {
            id: row
            property bool canPaste: false
            readonly property bool canCopy: touch.field.selectedText !== "" && !touch.field.echoMode // no password leaves its box
            readonly property bool canCut: canCopy && !touch.field.readOnly
            Entry { objectName: "cut"; visible: row.canCut; text: "Cut"; onClicked: { touch.field.cut(); menu.close() } }
            Entry { objectName: "copy"; visible: row.canCopy; text: "Copy"; onClicked: { touch.field.copy(); menu.close() } }
            Entry { objectName: "paste"; visible: row.canPaste; text: "Paste"; onClicked: { touch.field.paste(); menu.close() } }
            Entry { objectName: "selectAll"; visible: touch.field.length > 0; text: "Select all"; onClicked: touch.field.selectAll() }
        }
    }

    acceptedDevices: PointerDevice.TouchScreen
    onDoubleTapped: Qt.callLater(offer) // qmllint disable
    onLongPressed: isLong = true
    onPressedChanged: {
        if (!pressed && isLong)
            Qt.callLater(offer) // qmllint disable
        isLong = false
    }
}
