import QtQuick
import QtQuick.Templates as T
import Quillmark.Presentation
import Quillmark.Toolkit

DialogFrame {
    id: dialog

    required property TextEntryViewModel viewModel

    title: viewModel.title
    asides: IconButton {
        objectName: "delete"
        visible: dialog.viewModel.canDelete
        icon.name: "Delete"
        text: dialog.viewModel.deleteLabel
        ink: Theme.danger
        command: dialog.viewModel.commandDelete
    }
    buttons: [
        PushButton { objectName: "cancel"; text: dialog.viewModel.cancelLabel; command: dialog.viewModel.commandCancel },
        PushButton {
            id: submit
            objectName: "submit"
            text: dialog.viewModel.submitLabel
            primary: true
            command: dialog.viewModel.commandSubmit
            FormSubmit { }
        }
    ]

    // The text scrolls with the cursor, because a note may be longer than this field.
    Rectangle {
        x: Theme.inset
        width: parent.width - 2 * x
        height: 4 * Theme.control
        radius: Theme.radius
        color: Theme.field
        border { width: entry.activeFocus ? 2 : 1; color: entry.activeFocus ? Theme.accent : Theme.outline }

        Flickable {
            // Uses margins here instead of padding in the text area, because padding would shift the first line.
            anchors { fill: parent; margins: Theme.inset }
            clip: true
            T.ScrollBar.vertical: ScrollBar { }

            T.TextArea.flickable: T.TextArea {
                id: entry
                objectName: "text"
                implicitHeight: contentHeight // otherwise, Qt 6.8 does not scroll to the cursor in the last line
                focus: true
                text: dialog.viewModel.text
                onTextChanged: dialog.viewModel.text = text
                // Puts the cursor at the end, so that a typed reply is appended to the note.
                Component.onCompleted: cursorPosition = length
                KeyNavigation.tab: submit
                KeyNavigation.priority: KeyNavigation.BeforeItem
                color: Theme.text
                selectionColor: Theme.accent
                selectedTextColor: Theme.accentInk
                selectByMouse: true
                font { family: Theme.family; pixelSize: Theme.body }
                wrapMode: TextEdit.Wrap
                renderType: Text.NativeRendering
                Accessible.name: dialog.title
                TextTouch { }
            }
        }
    }

    Flickable {
        objectName: "replies"
        x: Theme.inset
        visible: replies.text !== ""
        width: parent.width - 2 * x
        height: Math.min(replies.height, 3 * Theme.control)
        contentHeight: replies.height
        clip: true
        T.ScrollBar.vertical: ScrollBar { }

        Label { id: replies; width: parent.width; topPadding: Theme.gap; text: dialog.viewModel.replies; wrapMode: Text.Wrap }
    }
}
