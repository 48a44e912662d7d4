import QtQuick
import Quillmark.Presentation
import Quillmark.Toolkit
import Quillmark.Views

// Form to delete a range of pages, after a confirmation.
Column {
    id: panel

    required property DeletePageOptionsViewModel viewModel

    spacing: Theme.inset
    onVisibleChanged: if (visible) viewModel.commandReset.execute()
    Component.onCompleted: viewModel.commandReset.execute()

    Form { }
    PageRangeFields {
        width: parent.width
        pageCount: panel.viewModel.pageCount
        from: panel.viewModel.deleteFromPage
        to: panel.viewModel.deleteToPage
        onFromEdited: page => panel.viewModel.deleteFromPage = page
        onToEdited: page => panel.viewModel.deleteToPage = page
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
