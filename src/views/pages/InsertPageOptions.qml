import QtQuick
import Quillmark.Presentation
import Quillmark.Toolkit
import Quillmark.Views

// Form to insert new pages before or after another one.
Column {
    id: panel

    required property InsertPageOptionsViewModel viewModel

    spacing: Theme.inset
    onVisibleChanged: if (visible) viewModel.commandReset.execute()
    Component.onCompleted: viewModel.commandReset.execute()

    Form { }
    Row {
        width: parent.width
        spacing: Theme.inset

        Field {
            width: (parent.width - Theme.inset) / 2
            label: "Number of pages"
            NumericTextBox {
                objectName: "count"
                width: parent.width
                from: 1
                to: panel.viewModel.maxPagesToAdd
                value: panel.viewModel.pagesToAdd
                onValueModified: value => panel.viewModel.pagesToAdd = value
            }
        }
        Field {
            width: (parent.width - Theme.inset) / 2
            label: "Next to page"
            NumericTextBox {
                objectName: "position"
                width: parent.width
                from: 1
                to: panel.viewModel.pageCount
                value: panel.viewModel.insertPagePosition
                onValueModified: value => panel.viewModel.insertPagePosition = value
            }
        }
    }
    SelectionTabs { objectName: "placement"; width: parent.width; selection: panel.viewModel.selectedPlacement }
    NewPagesFields { width: parent.width; form: panel.viewModel }
    PushButton {
        objectName: "insert"
        anchors.right: parent.right
        text: "Insert"
        primary: true
        command: panel.viewModel.commandInsert
        FormSubmit { }
    }
}
