import QtQuick
import Quillmark.Presentation
import Quillmark.Toolkit
import Quillmark.Views

// Forms to insert, rotate and delete pages. Selecting a tab creates its form, which is preset to the current page.
Column {
    id: panel

    required property DocVM viewModel

    spacing: Theme.inset

    // qmllint disable unqualified
    component FormTab: Tab {
        required property Component form
        width: panel.width / 3
        checked: tabs.shown === form
        onClicked: tabs.shown = form
    }
    // qmllint enable unqualified

    Row {
        id: tabs
        property Component shown: insertForm
        width: parent.width
        FormTab { objectName: "insertTab"; text: "Insert"; form: insertForm }
        FormTab { objectName: "rotateTab"; text: "Rotate"; form: rotateForm }
        FormTab { objectName: "deleteTab"; text: "Delete"; form: deleteForm }
    }
    Loader { objectName: "form"; width: parent.width; sourceComponent: tabs.shown }

    // qmllint disable unqualified
    Component { id: insertForm; InsertPageOptions { viewModel: panel.viewModel.manipulationInsertViewModel } }
    Component { id: rotateForm; RotatePageOptions { viewModel: panel.viewModel.manipulationRotateViewModel } }
    Component { id: deleteForm; DeletePageOptions { viewModel: panel.viewModel.manipulationDeleteViewModel } }
    // qmllint enable unqualified
}
