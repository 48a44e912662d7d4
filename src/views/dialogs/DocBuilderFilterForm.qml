import QtQuick
import Quillmark.Presentation
import Quillmark.Toolkit

DialogFrame {
    id: dialog

    required property DocBuilderFilterFormViewModel viewModel

    about: viewModel.documentTitle
    title: "Choose pages"
    message: "Enter pages in the order you want, for example 5, 1-3. The last page is %1.".arg(viewModel.pageCount)
    buttons: [
        PushButton { objectName: "cancel"; text: "Cancel"; command: dialog.viewModel.commandCancel },
        PushButton { objectName: "done"; text: "Done"; primary: true; command: dialog.viewModel.commandDone; FormSubmit { } }
    ]

    TextBox {
        objectName: "filter"
        x: Theme.inset
        width: parent.width - 2 * x
        focus: true
        Accessible.name: "Pages"
        placeholderText: "All"
        inputMethodHints: Qt.ImhPreferNumbers
        validator: RegularExpressionValidator { regularExpression: /[0-9,; –-]*/ }
        text: dialog.viewModel.filterString
        onTextEdited: dialog.viewModel.filterString = text
        Component.onCompleted: selectAll()
    }
}
