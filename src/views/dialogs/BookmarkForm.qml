import QtQuick
import Quillmark.Presentation
import Quillmark.Toolkit

DialogFrame {
    id: dialog

    required property BookmarkFormViewModel viewModel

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
        PushButton { objectName: "cancel"; text: "Cancel"; command: dialog.viewModel.commandCancel },
        PushButton {
            objectName: "submit"
            text: dialog.viewModel.submitLabel
            primary: true
            command: dialog.viewModel.commandSubmit
            FormSubmit { }
        }
    ]

    Column {
        x: Theme.inset
        width: parent.width - 2 * x
        spacing: Theme.margin

        Field {
            width: parent.width
            label: "Name"
            TextBox {
                objectName: "name"
                width: parent.width
                focus: true
                text: dialog.viewModel.bookmarkTitle
                onTextEdited: dialog.viewModel.bookmarkTitle = text
                Component.onCompleted: selectAll()
            }
        }
        Row {
            width: parent.width
            spacing: Theme.inset

            Field {
                label: "Page (of %1)".arg(dialog.viewModel.maxPage)
                width: page.implicitWidth
                NumericTextBox {
                    id: page
                    objectName: "page"
                    from: 1
                    to: dialog.viewModel.maxPage
                    value: dialog.viewModel.bookmarkPageNumber
                    onValueModified: value => dialog.viewModel.bookmarkPageNumber = value
                }
            }
            PushButton {
                objectName: "currentPage"
                anchors.bottom: parent.bottom
                text: "Use current page"
                command: dialog.viewModel.commandSetCurrentPage
            }
        }
    }
}
