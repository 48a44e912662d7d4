import QtQuick
import Quillmark.Presentation
import Quillmark.Toolkit

DialogFrame {
    id: dialog

    required property PasswordPromptFormViewModel viewModel

    about: viewModel.title
    title: "Password required"
    buttons: [
        PushButton { objectName: "cancel"; text: "Cancel"; command: dialog.viewModel.commandCancel },
        PushButton { objectName: "unlock"; text: "Unlock"; primary: true; command: dialog.viewModel.commandUnlock; FormSubmit { } }
    ]

    Field {
        x: Theme.inset
        width: parent.width - 2 * x
        label: "Password"
        error: dialog.viewModel.isInvalidPassword ? "Wrong password. Please try again." : ""

        PasswordBox {
            objectName: "password"
            width: parent.width
            focus: true
            wrong: dialog.viewModel.isInvalidPassword
            text: dialog.viewModel.password
            onTextEdited: dialog.viewModel.password = text
        }
    }
}
