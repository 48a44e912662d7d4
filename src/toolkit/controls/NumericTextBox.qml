import QtQuick
import Quillmark.Toolkit

// A field with buttons for a whole number, such as a page number. Shows `value`. Emits `valueModified` with the number
// that the user enters, but does not change `value` itself.
FocusScope {
    id: control

    property int value: 0
    property alias from: entry.from
    property alias to: entry.to

    signal valueModified(int value)

    property bool isReady: false // set when the initial value and bounds are known

    function showValue() { input.show(entry.print(value)) } // qmllint disable

    implicitWidth: 3 * Theme.control + Theme.gap
    implicitHeight: Theme.control
    Accessible.role: Accessible.SpinBox
    onValueChanged: showValue()
    Component.onCompleted: {
        isReady = true
        showValue()
    }

    NumberEntry {
        id: entry
        value: control.value
        onEdited: number => control.valueModified(number)
        onBoundsChanged: {
            if (control.isReady && (control.value < from || control.value > to))
                control.valueModified(Math.max(from, Math.min(control.value, to)))
        }
    }

    TextBox {
        id: input
        objectName: "input"

        function show(shown: string) { // keeps the position of the caret
            const place = cursorPosition
            if (text !== shown)
                text = shown
            cursorPosition = Math.min(place, text.length)
        }
        function step(by: int) {
            show(entry.step(text, by))
            if (activeFocus) // without the focus, nothing would remove the selection
                selectAll()
        }

        anchors.fill: parent
        focus: true
        leftPadding: Theme.control
        rightPadding: Theme.control
        horizontalAlignment: Text.AlignHCenter
        Accessible.name: control.Accessible.name
        inputMethodHints: Qt.ImhDigitsOnly
        isNumber: true
        onTextEdited: show(entry.type(text))
        onEditingFinished: show(entry.leave(text))
        Keys.onUpPressed: step(1)
        Keys.onDownPressed: step(-1)
    }

    component Step: IconButton { autoRepeat: true; focusPolicy: Qt.NoFocus; iconSize: Theme.iconSmall; hintText: "" }
    Step { objectName: "down"; icon.name: "Remove"; text: "Decrease"; enabled: control.value > control.from; onClicked: input.step(-1) }
    Step {
        objectName: "up"
        anchors.right: parent.right
        icon.name: "Add"
        text: "Increase"
        enabled: control.value < control.to
        onClicked: input.step(1)
    }
}
