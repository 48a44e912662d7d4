import QtQuick
import Quillmark.Presentation
import Quillmark.Toolkit
import Quillmark.Views

DialogFrame {
    id: dialog

    required property SaveAdvancedViewModel viewModel

    title: "Save with options"
    buttons: [
        PushButton { objectName: "cancel"; text: "Cancel"; command: dialog.viewModel.commandCancel },
        PushButton {
            objectName: "save"
            text: "Save as…"
            primary: true
            focus: true
            command: dialog.viewModel.commandSaveAs
            FormSubmit { }
        }
    ]

    CheckField {
        id: optimized
        objectName: "optimized"
        text: "Reduce file size"
        checked: dialog.viewModel.isOptimized
        onEdited: value => dialog.viewModel.isOptimized = value
        Accessible.description: effect.text
    }
    SettingNote {
        id: effect
        width: parent.width
        leftPadding: optimized.leftPadding
        text: "Pictures keep their quality, so scans stay about the same size."
        Accessible.ignored: true // screen readers read it as the description of the check box
    }
    CheckField {
        id: annotatedOnly
        objectName: "annotatedOnly"
        text: "Keep only pages with annotations"
        checked: dialog.viewModel.isAnnotatedPagesOnly
        onEdited: value => dialog.viewModel.isAnnotatedPagesOnly = value
        Accessible.description: warning.text
    }
    SettingNote {
        id: warning
        width: parent.width
        leftPadding: annotatedOnly.leftPadding
        text: "All other pages are also deleted from the open document. This cannot be undone."
        Accessible.ignored: true // screen readers read it as the description of the check box
    }
}
