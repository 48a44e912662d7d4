import QtQuick
import Quillmark.Presentation
import Quillmark.Toolkit

DialogFrame {
    id: dialog

    required property MergePromptFormVM viewModel

    title: "Merge this document with others?"
    message: "The document builder opens with the pages of this document. "
             + "There you can add pages from other documents and save everything as a new file."
    buttons: [
        PushButton { objectName: "cancel"; text: "Cancel"; command: dialog.viewModel.commandCancel },
        PushButton {
            objectName: "submit"
            text: "Open document builder"
            primary: true
            focus: true
            command: dialog.viewModel.commandSubmit
            FormSubmit { }
        }
    ]
}
