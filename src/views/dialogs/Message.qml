import QtQuick
import Quillmark.Presentation
import Quillmark.Toolkit

// Dialog for a message or a question. Buttons that are too long for one row wrap.
DialogFrame {
    id: dialog

    required property MessageViewModel viewModel

    title: viewModel.title
    message: viewModel.message

    Flow {
        x: Theme.inset
        width: parent.width - 2 * x
        topPadding: Theme.gap
        // From right to left: the first answer, the last answer (which cancels), and then the others.
        layoutDirection: Qt.RightToLeft
        spacing: Theme.gap

        // qmllint disable unqualified
        Repeater {
            model: dialog.viewModel.answers.length
            PushButton {
                required property int index
                readonly property int answer: index === 0 ? 0 : dialog.viewModel.answers.length - index
                objectName: "answer" + answer
                text: dialog.viewModel.answers[answer]
                primary: answer === dialog.viewModel.enterAnswer
                dangerous: answer === dialog.viewModel.dangerousAnswer
                focus: primary
                command: dialog.viewModel.commandAnswer
                commandParameter: answer
            }
        }
        // qmllint enable unqualified
    }
}
