import QtQuick
import Quillmark.Presentation
import Quillmark.Toolkit

DialogFrame {
    id: dialog

    required property DocBuilderProgressFormViewModel viewModel

    about: viewModel.documentTitle
    title: "Creating the document"
    message: "Page %1 of %2".arg(viewModel.currentPage).arg(viewModel.pageCount)
    buttons: PushButton { objectName: "cancel"; text: "Cancel"; command: dialog.viewModel.commandCancel }
    Component.onCompleted: viewModel.commandBuild.execute()

    Rectangle {
        x: Theme.inset
        width: parent.width - 2 * x
        height: Theme.tight
        radius: height / 2
        color: Theme.line
        Accessible.role: Accessible.ProgressBar
        Accessible.name: dialog.title

        Rectangle {
            objectName: "bar"
            width: parent.width * dialog.viewModel.percentComplete / 100
            height: parent.height
            radius: parent.radius
            color: Theme.accent
        }
    }
}
