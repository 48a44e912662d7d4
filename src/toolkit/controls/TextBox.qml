import QtQuick
import QtQuick.Templates as T
import Quillmark.Toolkit

// A text field with a single line. If `value` is set, shows it, and emits `edited` with the text that the user enters,
// but does not change `value` itself.
T.TextField {
    id: control

    property var value
    property bool wrong: false // marks the text as invalid
    property bool isNumber: false // a click selects all of the text, because the user wants to replace it

    signal edited(string value)

    property bool _isTyping: false
    property bool _isEntered: false // the last press has given this field the focus

    function showValue() {
        _isTyping = false
        if (value !== undefined)
            text = value
    }

    // Emits `edited` for the current text, even if the user continues to type.
    function write() {
        if (_isTyping && acceptableInput && text !== value)
            edited(text)
    }

    implicitWidth: 200
    implicitHeight: Theme.control
    leftPadding: Theme.inset
    rightPadding: Theme.inset
    color: Theme.text
    placeholderTextColor: Theme.textMuted
    selectionColor: Theme.accent
    selectedTextColor: Theme.accentInk
    font { family: Theme.family; pixelSize: Theme.body }
    verticalAlignment: TextInput.AlignVCenter
    renderType: Text.NativeRendering
    opacity: DisabledLook.opacity
    Accessible.name: placeholderText
    onTextEdited: _isTyping = true
    onValueChanged: _isTyping || showValue()
    onEditingFinished: { // emitted after Enter, and when the focus is lost
        write()
        showValue()
    }
    onActiveFocusChanged: {
        if (!activeFocus)
            acceptableInput || showValue() // discards an incomplete number
        else if (focusReason !== Qt.MouseFocusReason && focusReason !== Qt.ActiveWindowFocusReason && focusReason !== Qt.PopupFocusReason)
            selectAll() // so that typing replaces the text
    }
    onPressed: _isEntered = !activeFocus
    onReleased: if (isNumber && _isEntered && selectedText === "") Qt.callLater(selectAll) // qmllint disable

    TextTouch { }
    TapHandler { // selects the whole number after a double click, because Qt may select only the decimal point
        enabled: control.isNumber
        onDoubleTapped: Qt.callLater(control.selectAll) // qmllint disable
    }
    Label {
        anchors { fill: parent; leftMargin: control.leftPadding; rightMargin: control.rightPadding }
        visible: control.text === "" && control.preeditText === ""
        text: control.placeholderText
        muted: true
    }

    background: Rectangle {
        radius: Theme.radius
        color: Theme.field
        border {
            width: control.activeFocus || control.wrong ? 2 : 1
            color: control.wrong ? Theme.danger : control.activeFocus ? Theme.accent : Theme.outline
        }
    }
}
