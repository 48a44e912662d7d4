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
    PageRangeFields {
        width: parent.width
        pageCount: panel.viewModel.pageCount
        from: panel.viewModel.rotateFromPage
        to: panel.viewModel.rotateToPage
        onFromEdited: page => panel.viewModel.rotateFromPage = page
        onToEdited: page => panel.viewModel.rotateToPage = page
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
