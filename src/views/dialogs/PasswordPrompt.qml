import QtQuick
import Quillmark.Presentation
import Quillmark.Toolkit

DialogFrame {
    id: dialog

    required property PasswordPromptFormViewModel viewModel

    about: viewModel.title
    title: "What is its password?"
    buttons: [
        PushButton { objectName: "cancel"; text: "Cancel"; command: dialog.viewModel.commandCancel },
        PushButton { objectName: "unlock"; text: "Unlock"; primary: true; command: dialog.viewModel.commandUnlock; FormSubmit { } }
    ]

    Field {
        x: Theme.inset
        width: parent.width - 2 * x
        label: "Password"
        error: dialog.viewModel.isInvalidPassword ? "Wrong password. Please try again." : ""

        TextBox {
            objectName: "password"
            width: parent.width
            rightPadding: Theme.control
            focus: true
            echoMode: show.checked ? TextInput.Normal : TextInput.Password
            inputMethodHints: Qt.ImhHiddenText | Qt.ImhSensitiveData | Qt.ImhNoPredictiveText | Qt.ImhNoAutoUppercase
            passwordCharacter: "•"
            wrong: dialog.viewModel.isInvalidPassword
            text: dialog.viewModel.password
            onTextEdited: dialog.viewModel.password = text
            onWrongChanged: if (wrong) forceActiveFocus() // to try another one

            IconButton {
                id: show
                anchors.right: parent.right
                icon.name: checked ? "Hide" : "Show"
                iconSize: Theme.iconSmall
                text: "Show what I type"
                checkable: true
                ink: Theme.textMuted
            }
        }
    }
}
