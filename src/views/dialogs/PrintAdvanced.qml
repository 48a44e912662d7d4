import QtQuick
import Quillmark.Presentation
import Quillmark.Toolkit

DialogFrame {
    id: dialog

    required property PrintAdvancedVM viewModel

    title: "Which pages do you want to print?"
    message: "You can choose a range of pages in the next step."
    buttons: [
        PushButton { objectName: "cancel"; text: "Cancel"; command: dialog.viewModel.commandCancel },
        PushButton {
            objectName: "print"
            text: "Print…"
            primary: true
            focus: true
            command: dialog.viewModel.commandConfirm
            FormSubmit { }
        }
    ]

    CheckField {
        objectName: "annotatedOnly"
        text: "Only pages with annotations"
        checked: dialog.viewModel.isAnnotatedPagesOnly
        onEdited: value => dialog.viewModel.isAnnotatedPagesOnly = value
    }
}
