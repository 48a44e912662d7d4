import QtQuick
import QtQuick.Templates as T
import Quillmark.Toolkit
import Quillmark.Viewer

// Text field for a single line in a form. In a comb field, each character has a cell of its own.
T.TextField {
    id: line

    required property DocumentFormField field
    required property color ink
    required property real pixel // local units per device-independent pixel
    readonly property string name: field.name // accessible name; Qt ignores `Accessible.name` of password fields
    readonly property string family: "Arial" // same font as on the page
    readonly property bool isComb: field.cells > 0
    readonly property real cell: width / field.cells
    // Characters for the cells, including the preedit text of an input method. The spread syntax keeps surrogate pairs
    // together.
    readonly property var cellCharacters: [...text.slice(0, cursorPosition), ...preeditText, ...text.slice(cursorPosition)]

    // Replaces the text. Keeps the distance of the caret to the end, because the user may be typing in the middle.
    function show(value) {
        const distanceToEnd = length - cursorPosition
        const plain = written => written.replace(/\r\n|\s/g, " ")
        // If only white space differs, the field has usually replaced the line breaks in pasted text. Then the pasted
        // text is also replaced in the undo history, so that one undo removes all of it.
        if (plain(text) === plain(value)) {
            undo()
            remove(0, length)
            insert(0, value)
        } else {
            text = value
        }
        cursorPosition = length - distanceToEnd
    }

    focus: true
    Accessible.name: name
    maximumLength: field.maxLength
    horizontalAlignment: isComb ? TextInput.AlignLeft : field.alignment
    verticalAlignment: TextInput.AlignVCenter
    // Scripts such as Thai and Hindi need taller lines. These extend beyond the field, so that the text does not move.
    topPadding: (height - metrics.height) / 2
    bottomPadding: height - contentHeight - topPadding
    leftPadding: 2
    rightPadding: 2
    color: isComb ? "transparent" : ink
    selectedTextColor: isComb ? "transparent" : Theme.paper
    selectionColor: isComb ? Theme.selectedText : Theme.selection
    // qmllint disable unqualified
    cursorDelegate: Caret { color: line.ink; visible: line.cursorVisible }
    // qmllint enable unqualified
    autoScroll: !isComb
    clip: isComb // hides the caret after the last cell
    font.family: isComb ? "monospace" : family
    font.pixelSize: field.fontSize
    font.letterSpacing: isComb ? cell - letter.advanceWidth : field.characterSpacing
    onCanRedoChanged: field.canRedo = canRedo
    Component.onCompleted: text = field.text
    onActiveFocusChanged: activeFocus && (focusReason === Qt.TabFocusReason || focusReason === Qt.BacktabFocusReason) && selectAll()

    TextTouch { }
    Connections {
        target: line.field
        function onValueChanged() { line.text === line.field.text || line.show(line.field.text) }
    }

    FontMetrics { id: metrics; font: line.font }
    TextMetrics { id: letter; text: "0"; font { family: "monospace"; pixelSize: line.field.fontSize } }
    // qmllint disable unqualified
    Repeater { // visible characters, over the transparent text of the field
        model: line.field.isOpen ? line.field.cells : 0
        Text {
            required property int index
            x: index * line.cell
            width: line.cell
            height: line.height
            text: line.cellCharacters[index] || ""
            textFormat: Text.PlainText
            color: line.ink
            horizontalAlignment: Text.AlignHCenter
            verticalAlignment: Text.AlignVCenter
            font { family: line.family; pixelSize: line.field.fontSize }
            Rectangle { // short divider between two cells
                visible: parent.index > 0
                anchors.bottom: parent.bottom
                width: 2 * line.pixel
                height: parent.height / 4
                color: Theme.selection
            }
        }
    }
    // qmllint enable unqualified
}
