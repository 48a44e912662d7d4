import QtQuick
import Quillmark.Presentation
import Quillmark.Toolkit

// Form to delete a range of pages, after a confirmation.
Column {
    id: panel

    required property DeletePageOptionsViewModel viewModel

    spacing: Theme.inset
    onVisibleChanged: if (visible) viewModel.commandReset.execute()
    Component.onCompleted: viewModel.commandReset.execute()

    Form { }
    Row {
        width: parent.width
        spacing: Theme.inset

        Field {
            width: (parent.width - Theme.inset) / 2
            label: "From page"
            NumericTextBox {
                objectName: "from"
                width: parent.width
                from: 1
                to: panel.viewModel.pageCount
                value: panel.viewModel.deleteFromPage
                onValueModified: value => panel.viewModel.deleteFromPage = value
            }
        }
        Field {
            width: (parent.width - Theme.inset) / 2
            label: "To page"
            NumericTextBox {
                objectName: "to"
                width: parent.width
                from: 1
                to: panel.viewModel.pageCount
                value: panel.viewModel.deleteToPage
                onValueModified: value => panel.viewModel.deleteToPage = value
            }
        }
    }
    PushButton {
        objectName: "delete"
        anchors.right: parent.right
        text: "Delete"
        dangerous: true
        command: panel.viewModel.commandDelete
        FormSubmit { }
    }
}
