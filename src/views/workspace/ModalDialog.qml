import QtQuick
import Quillmark.Presentation
import Quillmark.Views

// The dialog that waits for an answer, above everything else.
ViewRegion {
    id: dialog

    required property WorkspaceViewModel workspace

    focus: workspace.dialogVM !== null
    viewModel: workspace.dialogVM
    Keys.onEscapePressed: dialog.workspace.commandCancelDialog.execute()

    // Nobody can answer what cannot be seen, and the window would wait for ever.
    // qmllint disable unqualified
    fallbackTemplate: Component { Item { Component.onCompleted: dialog.workspace.commandCancelDialog.execute() } }
    // qmllint enable unqualified
}
