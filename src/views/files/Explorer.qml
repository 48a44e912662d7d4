import QtQuick
import Quillmark.Presentation
import Quillmark.Toolkit
import Quillmark.Views

// Files that are not open: the last ones, or those in the folders that the reader has pinned.
ScreenFrame {
    id: screen

    required property ExplorerViewModel viewModel

    title: "Files"
    onBack: screen.viewModel.commandExit.execute()
    actions: PushButton { objectName: "open"; text: "Open a file"; icon.name: "Open"; command: screen.viewModel.commandOpenFile }

    component Way: ListItem { width: parent?.width ?? 0 }

    Column {
        id: ways
        x: Theme.gap
        width: screen.width < 900 ? 200 : 280
        spacing: Theme.hair

        Way { objectName: "history"; icon.name: "Recent"; text: "Recent Files"; checked: screen.viewModel.isHistoryActive; onClicked: screen.viewModel.isHistoryActive = true }
        Way { objectName: "folders"; icon.name: "Folder"; text: "My Folders"; checked: screen.viewModel.isUserFoldersActive; onClicked: screen.viewModel.isUserFoldersActive = true }
        Way { objectName: "blank"; icon.name: "CreateNew"; text: "Blank Document"; checked: screen.viewModel.isNewDocumentActive; onClicked: screen.viewModel.isNewDocumentActive = true }
        Item { width: 1; height: 2 * Theme.gap; Separator { x: Theme.inset; y: Theme.gap; width: ways.width - 2 * Theme.inset } }
        Way { objectName: "build"; icon.name: "Merge"; text: "From several files"; command: screen.viewModel.commandBuildDocument }
        Way { objectName: "picture"; icon.name: "Image"; text: "From a picture"; command: screen.viewModel.commandFromImageFile }
        Way { objectName: "photo"; icon.name: "Camera"; text: "From a photo"; command: screen.viewModel.commandTakePhoto }
    }
    Column {
        anchors { bottom: parent.bottom; bottomMargin: Theme.gap }
        x: Theme.gap
        width: ways.width

        Way { objectName: "settings"; icon.name: "Settings"; text: "Settings"; command: screen.viewModel.commandShowSettings }
        Way { objectName: "help"; visible: screen.viewModel.commandShowHelp.isEnabled; icon.name: "Help"; text: "Help"; command: screen.viewModel.commandShowHelp }
    }
    Separator { standing: true; x: ways.width + 2 * Theme.gap; height: parent.height }

    ViewRegion {
        objectName: "part"
        anchors { fill: parent; leftMargin: ways.width + 2 * Theme.gap + 1 }
        viewModel: screen.viewModel.parts.selectedItem.value
    }
}
