import QtQuick
import Quillmark.Presentation
import Quillmark.Toolkit
import Quillmark.Views

// List of the user's signatures. The form for a new signature replaces the list.
FocusScope {
    id: dialog

    required property SignatureSelectionViewModel viewModel

    focus: true

    ViewRegion {
        objectName: "form"
        anchors.fill: parent
        focus: visible
        visible: dialog.viewModel.createSignatureVM !== null
        viewModel: dialog.viewModel.createSignatureVM
    }

    DialogFrame {
        anchors.fill: parent
        visible: !dialog.viewModel.createSignatureVM
        title: list.items.count === 0 ? "No signatures yet" : dialog.viewModel.isInsertMode ? "Choose a signature" : "Your signatures"
        asides: IconButton {
            objectName: "delete"
            visible: list.items.count > 0
            icon.name: "Delete"
            text: "Delete signature"
            ink: Theme.danger
            command: dialog.viewModel.commandDelete
        }
        buttons: [
            PushButton {
                objectName: "cancel"
                text: dialog.viewModel.isInsertMode ? "Cancel" : "Close"
                command: dialog.viewModel.commandCancel
            },
            PushButton {
                objectName: "create"
                visible: list.items.count === 0
                focus: visible
                text: "Draw your signature"
                primary: true
                command: dialog.viewModel.commandCreate
            },
            PushButton {
                objectName: "insert"
                visible: dialog.viewModel.isInsertMode && list.items.count > 0
                text: "Insert"
                primary: true
                command: dialog.viewModel.commandInsert
                FormSubmit { }
            }
        ]

        // qmllint disable unqualified
        ItemList {
            id: list
            function insert(index: int) { press(index); dialog.viewModel.commandInsert.execute() }
            // Handles the Enter key. Inserts the focused signature if it is visibly marked, otherwise only selects it.
            // If a new signature is still being stored, inserts that one as soon as possible.
            function submit(index: int, isMarked: bool) {
                if (!dialog.viewModel.insertWhenStored())
                    isMarked ? insert(index) : press(index)
            }

            objectName: "signatures"
            x: Theme.tight
            width: parent.width - 2 * x
            height: Math.min(view.contentHeight, Math.max(itemHeight, dialog.height - 290))
            focus: visible && items.count > 0 // gets the focus again when the form is closed
            items: dialog.viewModel.signatures
            selectedItems: dialog.viewModel.selection
            isNeverEmpty: true
            itemWidth: width / 2
            itemHeight: 148

            delegate: Thumbnail {
                id: entry
                required property int index
                required property SignatureViewModel item
                width: list.cellWidth
                height: list.itemHeight
                paper: Qt.size(180, 88)
                text: item.name
                detail: item.company
                checked: list.isSelected(item)
                onClicked: list.press(index)
                onDoubleClicked: list.insert(index)
                Keys.onReturnPressed: list.submit(index, checked || visualFocus)
                Keys.onEnterPressed: list.submit(index, checked || visualFocus)
                picture: Component { PathPicture { path: entry.item.pathGeometry } } // qmllint disable
            }
        }
        // qmllint enable unqualified
        Connections {
            target: list.selection
            function onChanged() {
                if (list.selection.count === 0)
                    return
                const index = list.items.indexOf(list.selectedItems.at(0))
                list.beginAt(index) // Enter inserts the signature that has the focus
                list.showItem(index)
            }
        }
        Item { visible: list.items.count > 0; width: 1; height: Theme.gap }
        PushButton {
            objectName: "createAnother"
            x: Theme.inset
            visible: list.items.count > 0
            icon.name: "Add"
            text: "Draw new signature"
            command: dialog.viewModel.commandCreate
        }
    }
}
