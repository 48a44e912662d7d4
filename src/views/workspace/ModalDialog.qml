import QtQuick
import Quillmark.Presentation
import Quillmark.Views

// The dialog that waits for an answer, above everything else.
ViewRegion {
    id: dialog

    readonly property DialogViewModelBase operation: viewModel as DialogViewModelBase

    Keys.onEscapePressed: operation.commandCancel.execute()
}
