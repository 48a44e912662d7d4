import QtQuick
import QtQuick.Templates as T
import Quillmark.Toolkit
import Quillmark.Viewer

// A line that is typed into a form field. In a comb, each letter has a cell of its own.
T.TextField {
    id: line

    required property DocumentFormField field
    required property color ink
    required property real pixel // the size of a view pixel
    readonly property string name: field.name // as in `PasswordBox`
    readonly property string family: "Arial" // as the page has it
    readonly property bool isComb: field.cells > 0
    readonly property real cell: width / field.cells
    // With what an input method still composes. Rare letters have two codes, but one cell.
    readonly property var letters: [...text.slice(0, cursorPosition), ...preeditText, ...text.slice(cursorPosition)]

    function show(value) { // somebody may be typing in the middle
        const behind = length - cursorPosition
        const plain = written => written.replace(/\r\n|\s/g, " ")
        if (plain(text) === plain(value)) { // the line ends of what was just pasted: all of it stays one step to take back
            undo()
            remove(0, length)
            insert(0, value)
        } else {
            text = value
        }
        cursorPosition = length - behind
    }

    focus: true
    Accessible.name: name
    maximumLength: field.maxLength
    horizontalAlignment: isComb ? TextInput.AlignLeft : field.alignment
    verticalAlignment: TextInput.AlignVCenter
    // Thai, Hindi and others make the line higher: it reaches beyond the field, so that the letters stay where they are.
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
    clip: isComb // behind the last letter there is no place for the caret
    font.family: isComb ? "monospace" : family
    font.pixelSize: field.fontSize
    font.letterSpacing: isComb ? cell - letter.advanceWidth : field.characterSpacing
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
    Repeater { // over letters that are all as wide as the cells, and cannot be seen
        model: line.field.isOpen ? line.field.cells : 0
        Text {
            required property int index
            x: index * line.cell
            width: line.cell
            height: line.height
            text: line.letters[index] || ""
            textFormat: Text.PlainText
            color: line.ink
            horizontalAlignment: Text.AlignHCenter
            verticalAlignment: Text.AlignVCenter
            font { family: line.family; pixelSize: line.field.fontSize }
            Rectangle { // a step between two cells; as high as the letters, it would lose a part with each of them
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
