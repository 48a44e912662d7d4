import QtQuick
import Quillmark.Presentation
import Quillmark.Toolkit
import Quillmark.Views

// Inserts, turns and deletes pages. Only the form that is needed is there, filled for the current page.
Column {
    id: panel

    required property DocVM viewModel

    spacing: Theme.inset

    Row {
        id: tabs
        property Component shown: insertForm
        width: parent.width
        Tab { objectName: "insertTab"; width: parent.width / 3; text: "Insert"; checked: tabs.shown === insertForm; onClicked: tabs.shown = insertForm }
        Tab { objectName: "rotateTab"; width: parent.width / 3; text: "Turn"; checked: tabs.shown === rotateForm; onClicked: tabs.shown = rotateForm }
        Tab { objectName: "deleteTab"; width: parent.width / 3; text: "Delete"; checked: tabs.shown === deleteForm; onClicked: tabs.shown = deleteForm }
    }
    Loader { objectName: "form"; width: parent.width; sourceComponent: tabs.shown }

    // qmllint disable unqualified
    Component { id: insertForm; InsertPageOptions { viewModel: panel.viewModel.manipulationInsertViewModel } }
    Component { id: rotateForm; RotatePageOptions { viewModel: panel.viewModel.manipulationRotateViewModel } }
    Component { id: deleteForm; DeletePageOptions { viewModel: panel.viewModel.manipulationDeleteViewModel } }
    // qmllint enable unqualified
}
