import QtQuick
import Quillmark.Toolkit

// Adds touch support to its parent, a text field: a double tap or a long press selects a word, and opens a menu with
// Cut, Copy and Paste. Also makes slow clicks of a mouse or pen work, because Qt does not pass a long press on to the
// text.
TapHandler {
    id: touch

    readonly property var field: parent // TextInput or TextEdit
    property bool isLong: false

    // Selects a word and opens the menu. Must be called after the release, because the release moves the caret.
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
            press.accepted = false // the text must still receive the release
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
            focusPolicy: Qt.NoFocus // keeps the selection in the text
        }
        // qmllint enable unqualified

        Row {
            id: row
            property bool canPaste: false
            // Passwords cannot be copied.
            readonly property bool canCopy: touch.field.selectedText !== "" && !touch.field.echoMode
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
