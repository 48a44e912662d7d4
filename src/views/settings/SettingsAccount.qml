import QtQuick
import Quillmark.Presentation
import Quillmark.Toolkit
import Quillmark.Views

Column {
    id: page

    required property AccountViewModel viewModel

    spacing: Theme.gap

    Form { }
    UserDetails { width: parent.width; viewModel: page.viewModel; title: "About you" }
    Row {
        x: Theme.inset
        spacing: Theme.gap
        PushButton {
            objectName: "edit"
            visible: !page.viewModel.isAuthorFormEditable
            text: "Edit"
            command: page.viewModel.commandEditAuthorDetails
        }
        PushButton {
            objectName: "save"
            visible: page.viewModel.isAuthorFormEditable
            text: "Save"
            primary: true
            command: page.viewModel.commandSubmitAuthorUpdate
            FormSubmit { }
        }
        PushButton {
            objectName: "cancel"
            visible: page.viewModel.isAuthorFormEditable
            text: "Cancel"
            command: page.viewModel.commandCancelAuthorUpdate
        }
    }
}
