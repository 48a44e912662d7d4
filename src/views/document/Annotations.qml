import QtQuick
import Quillmark.Presentation
import Quillmark.Toolkit

// Commands for all annotations of the document.
Column {
    id: panel

    required property DocVM viewModel
    signal pasted()

    spacing: Theme.gap

    Toggle {
        objectName: "visible"
        x: -Theme.inset
        width: parent.width + 2 * Theme.inset
        text: "Show annotations"
        checked: panel.viewModel.includeAnnotations
        onEdited: value => panel.viewModel.includeAnnotations = value
    }
    Grid {
        width: parent.width
        columns: 2
        spacing: Theme.gap

        // qmllint disable unqualified
        component Action: PushButton { width: (panel.width - Theme.gap) / 2; leftPadding: Theme.gap; rightPadding: Theme.gap }
        // qmllint enable unqualified
        Action {
            objectName: "paste"
            icon.name: "Paste"
            text: "Paste"
            command: panel.viewModel.commandPasteCopiedElements
            onClicked: panel.pasted()
        }
        Action { objectName: "import"; icon.name: "Import"; text: "Import"; command: panel.viewModel.commandImportXfdf }
        Action { objectName: "export"; icon.name: "Export"; text: "Export"; command: panel.viewModel.commandExportXfdf }
        Action { objectName: "flatten"; icon.name: "Flatten"; text: "Flatten"; command: panel.viewModel.commandFlattenAnnotations }
        Action {
            objectName: "clear"
            icon.name: "Delete"
            text: "Clear"
            dangerous: true
            command: panel.viewModel.commandClearAnnotations
        }
    }
}
