import QtQuick
import Quillmark.Presentation
import Quillmark.Toolkit

// What the program has to ask or to tell. Long answers go below each other.
DialogFrame {
    id: dialog

    required property MessageViewModel viewModel

    title: viewModel.title
    message: viewModel.message

    Flow {
        x: Theme.inset
        width: parent.width - 2 * x
        topPadding: Theme.gap
        layoutDirection: Qt.RightToLeft // the way on stands at the right, beside it the way back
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
                dangerous: answer === 0 && !primary // Enter never destroys anything
                focus: primary
                command: dialog.viewModel.commandAnswer
                commandParameter: answer
            }
        }
        // qmllint enable unqualified
    }
}
