import QtQuick
import QtQuick.Templates as T
import Quillmark.Toolkit
import Quillmark.Viewer

// Text field for typing a free text annotation on the page. All sizes are in page units.
FocusScope {
    id: field

    required property FreeTextBox box
    readonly property real textHeight: area.contentHeight * area.scale
    readonly property color ink: Qt.alpha(box.style.color.value, box.style.opacity.value)
    readonly property color shownInk: box.isNightMode ? Qt.rgba(1 - ink.r, 1 - ink.g, 1 - ink.b, ink.a) : ink
    // Stays true while another window has the focus, because this field gets it back afterwards.
    readonly property bool isInUse: activeFocus || Window.window !== null && Window.activeFocusItem === null

    onIsInUseChanged: isInUse || box.leave()

    T.TextArea {
        id: area
        focus: true
        width: Math.max(field.width / scale, font.pixelSize)
        height: Math.max(field.height / scale, font.pixelSize, contentHeight)
        // `font.pixelSize` is an integer, so for font sizes such as 10.5, the field is scaled by the remaining factor.
        scale: field.box.style.thickness.value / font.pixelSize
        transformOrigin: Item.TopLeft
        wrapMode: Text.Wrap
        tabStopDistance: 2 * font.pixelSize // same as in the annotation, which `TextLayout` draws
        // Once the page shows the text, the field is transparent, unless an input method is composing more text.
        // qmllint disable unqualified
        color: field.box.isStored && preeditText === "" ? "transparent" : field.shownInk
        cursorDelegate: Caret { color: field.shownInk; visible: area.cursorVisible }
        // qmllint enable unqualified
        selectionColor: Theme.selection
        font { family: "Arial"; pixelSize: Math.round(field.box.style.thickness.value) }
        background: Rectangle { color: Qt.alpha(Theme.selection, 0.125) }
        onFontChanged: field.box?.format(textDocument)
        onTextChanged: field.box.type(text, textDocument)
        onCursorRectangleChanged: field.box.scrollToCaret()
        Keys.onEscapePressed: field.box.discard()
        Keys.onTabPressed: field.box.finish()
        Component.onCompleted: field.box.format(textDocument)
        TextTouch { }
    }

    // Consumes keys that the text field does not handle. Otherwise, they would scroll the page or delete the selected
    // annotations.
    Keys.onPressed: event => event.accepted = [Qt.Key_Left, Qt.Key_Up, Qt.Key_Right, Qt.Key_Down, Qt.Key_PageUp, Qt.Key_PageDown,
                                               Qt.Key_Home, Qt.Key_End, Qt.Key_Delete, Qt.Key_Backspace].includes(event.key)
}
