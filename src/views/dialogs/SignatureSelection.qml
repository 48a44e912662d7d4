import QtQuick
import QtQuick.Templates as T
import Quillmark.Presentation
import Quillmark.Toolkit
import Quillmark.Views

// The user's signatures on paper. The form for a new one takes the place of the list.
FocusScope {
    id: dialog

    required property SignatureSelectionViewModel viewModel

    ListSelection { id: choice; items: dialog.viewModel.signatures; selectedItems: dialog.viewModel.selection }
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
        title: dialog.viewModel.isInsertMode ? "Which signature?" : "Your signatures"
        asides: IconButton {
            objectName: "delete"
            icon.name: "Delete"
            text: "Delete this signature"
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
                objectName: "insert"
                visible: dialog.viewModel.isInsertMode
                text: "Insert"
                primary: true
                command: dialog.viewModel.commandInsert
                FormSubmit { }
            }
        ]

        Flickable {
            id: list
            readonly property real rowHeight: 148
            function show(row: int) { contentY = Math.max((row + 1) * rowHeight - height, Math.min(contentY, row * rowHeight)) }

            objectName: "list"
            x: Theme.tight
            width: parent.width - 2 * x
            height: Math.min(contentHeight, Math.max(rowHeight, dialog.height - 240))
            contentHeight: grid.height
            clip: true
            boundsBehavior: Flickable.StopAtBounds
            T.ScrollBar.vertical: ScrollBar { }

            Grid {
                id: grid
                width: parent.width
                columns: 2

                // qmllint disable unqualified
                Repeater {
                    objectName: "signatures"
                    model: dialog.viewModel.signatures
                    Thumbnail {
                        id: entry
                        required property int index
                        required property SignatureViewModel item
                        width: grid.width / 2
                        height: list.rowHeight
                        paper: Qt.size(180, 88)
                        text: item.name
                        detail: item.company
                        checked: choice.count > 0 && choice.contains(item)
                        onCheckedChanged: if (checked) list.show(Math.floor(index / 2))
                        onClicked: choice.press(index)
                        picture: Component { PathPicture { path: entry.item.pathGeometry } } // qmllint disable
                    }
                }
                // qmllint enable unqualified
                Item {
                    width: grid.width / 2
                    height: list.rowHeight
                    PushButton {
                        objectName: "create"
                        x: Theme.gap
                        y: Theme.gap
                        width: parent.width - 2 * x
                        height: 88
                        icon.name: "Add"
                        text: "Draw a new one"
                        command: dialog.viewModel.commandCreate
                    }
                }
            }
        }
    }
}
