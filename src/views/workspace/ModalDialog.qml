import QtQuick
import Quillmark.Presentation
import Quillmark.Views

// Shows the current dialog above everything else.
ViewRegion {
    id: dialog

    required property WorkspaceViewModel workspace

    focus: workspace.dialogVM !== null
    viewModel: workspace.dialogVM
    Keys.onEscapePressed: dialog.workspace.commandCancelDialog.execute()

    // Cancels a dialog that has no view. The user could not answer it, and the window would stay blocked.
    // qmllint disable unqualified
    fallbackTemplate: Component { Item { Component.onCompleted: dialog.workspace.commandCancelDialog.execute() } }
    // qmllint enable unqualified
}
