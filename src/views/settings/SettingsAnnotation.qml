import QtQuick
import Quillmark.Presentation
import Quillmark.Toolkit
import Quillmark.Views

Column {
    id: page

    required property AnnotationViewModel viewModel

    SettingHeading { text: "Pen and eraser"; topPadding: 0 }
    SettingSwitch { width: parent.width; text: "Vary thickness with pen pressure"; setting: page.viewModel.enablePressureSensitiveInk }
    SettingSwitch {
        width: parent.width
        text: "Erase all kinds of annotations, including pictures"
        setting: page.viewModel.eraserErasesAllAnnotations
    }

    SettingHeading { text: "Text and shapes" }
    SettingSwitch {
        width: parent.width
        text: "Copy annotated text to its note"
        setting: page.viewModel.autoCommentTextReview
    }
    SettingSwitch { width: parent.width; text: "Select shapes after drawing them"; setting: page.viewModel.autoSelectNewShape }

    SettingRow {
        width: parent.width
        text: "Signatures"
        PushButton { objectName: "signatures"; text: "Your signatures"; command: page.viewModel.commandSignatures }
    }

    SettingHeading { text: "Changes" }
    SettingSwitch { width: parent.width; text: "Flatten form fields together with annotations"; setting: page.viewModel.flattenFormFields }
    SettingRow {
        width: parent.width
        text: "Maximum undo steps"
        // Applies the number when it is complete. Otherwise, typing "100" would first set 1, and discard undo steps.
        SimpleNumericTextBox {
            objectName: "steps"
            width: 88
            from: 1
            to: 10000
            value: page.viewModel.maxHistoryStates.value
            Accessible.name: "Maximum undo steps"
            onValueModified: value => page.viewModel.maxHistoryStates.value = Math.round(value)
        }
    }
}
