import QtQuick
import QtQuick.Templates as T
import Quillmark.Toolkit

// A line to type into. With a `value` it shows that one, and `edited` tells what the user wants instead.
T.TextField {
    id: control

    property var value
    property bool wrong: false // what stands here cannot be taken
    property bool isNumber: false // who clicks into it wants another one

    signal edited(string value)

    property bool _isTyping: false
    property bool _isEntered: false // by the latest press

    function showValue() {
        _isTyping = false
        if (value !== undefined)
            text = value
    }

    // Tells what stands here now, though the user may go on typing.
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
    opacity: Look.opacity
    Accessible.name: placeholderText
    onTextEdited: _isTyping = true
    onValueChanged: _isTyping || showValue()
    onEditingFinished: { // on Enter, and again on leaving
        write()
        showValue()
    }
    onActiveFocusChanged: {
        if (!activeFocus)
            acceptableInput || showValue() // half a number is none
        else if (focusReason !== Qt.MouseFocusReason && focusReason !== Qt.ActiveWindowFocusReason && focusReason !== Qt.PopupFocusReason)
            selectAll() // what is typed now takes its place
    }
    onPressed: _isEntered = !activeFocus
    onReleased: if (isNumber && _isEntered && selectedText === "") Qt.callLater(selectAll) // qmllint disable

    TextTouch { }
    TapHandler { // by itself, a double click may select no more than the point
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
