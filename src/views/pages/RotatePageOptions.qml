import QtQuick
import Quillmark.Presentation
import Quillmark.Toolkit
import Quillmark.Views

// Form to rotate a range of pages by 90°.
Column {
    id: panel

    required property RotatePageOptionsViewModel viewModel

    spacing: Theme.inset
    onVisibleChanged: if (visible) viewModel.commandReset.execute()
    Component.onCompleted: viewModel.commandReset.execute()

    Form { }
    Row {
        width: parent.width
        spacing: Theme.inset

        Field {
            width: (parent.width - Theme.inset) / 2
            label: "From page"
            NumericTextBox {
                objectName: "from"
                width: parent.width
                from: 1
                to: panel.viewModel.pageCount
                value: panel.viewModel.rotateFromPage
                onValueModified: value => panel.viewModel.rotateFromPage = value
            }
        }
        Field {
            width: (parent.width - Theme.inset) / 2
            label: "To page"
            NumericTextBox {
                objectName: "to"
                width: parent.width
                from: 1
                to: panel.viewModel.pageCount
                value: panel.viewModel.rotateToPage
                onValueModified: value => panel.viewModel.rotateToPage = value
            }
        }
    }
    SelectionTabs { objectName: "direction"; width: parent.width; selection: panel.viewModel.selectedRotation }
    PushButton {
        objectName: "rotate"
        anchors.right: parent.right
        text: "Rotate"
        primary: true
        command: panel.viewModel.commandRotate
        FormSubmit { }
    }
}
