import QtQuick
import Quillmark.Presentation
import Quillmark.Toolkit
import Quillmark.Views

// Screen with recent files, the pinned folders, and commands for new documents.
ScreenFrame {
    id: screen

    required property ExplorerViewModel viewModel
    readonly property bool isNarrow: width < 700 // shows only the icons of the list on the left

    title: "Files"
    onBack: screen.viewModel.commandExit.execute()
    actions: PushButton { objectName: "open"; text: "Open file"; icon.name: "Open"; command: screen.viewModel.commandOpenFile }

    // qmllint disable unqualified
    component Entry: NavigationItem { width: parent?.width ?? 0; iconOnly: screen.isNarrow }
    // qmllint enable unqualified

    Flickable {
        id: list
        width: entries.width + 2 * Theme.gap
        height: parent.height
        contentHeight: Math.max(height, entries.height + others.height + 2 * Theme.gap)
        clip: true
        boundsBehavior: Flickable.StopAtBounds

        Column {
            id: entries
            x: Theme.gap
            width: screen.isNarrow ? 48 : screen.width < 900 ? 200 : 280
            spacing: Theme.hair

            Entry {
                objectName: "history"
                icon.name: "Recent"
                title: "Recent Files"
                checked: screen.viewModel.isHistoryActive
                onClicked: screen.viewModel.isHistoryActive = true
            }
            Entry {
                objectName: "folders"
                icon.name: "Folder"
                title: "My Folders"
                checked: screen.viewModel.isUserFoldersActive
                onClicked: screen.viewModel.isUserFoldersActive = true
            }
            Entry {
                objectName: "blank"
                icon.name: "CreateNew"
                title: "Blank Document"
                checked: screen.viewModel.isNewDocumentActive
                onCheckedChanged: checked && ViewTags.focus("newTitle") // the user can type immediately
                onClicked: screen.viewModel.isNewDocumentActive = true
            }
            Item { width: 1; height: 2 * Theme.gap; Separator { x: Theme.inset; y: Theme.gap; width: entries.width - 2 * Theme.inset } }
            Entry { objectName: "build"; icon.name: "Merge"; title: "Combine files"; command: screen.viewModel.commandBuildDocument }
            Entry { objectName: "picture"; icon.name: "Image"; title: "New from picture"; command: screen.viewModel.commandFromImageFile }
            Entry { objectName: "photo"; icon.name: "Camera"; title: "New from photo"; command: screen.viewModel.commandTakePhoto }
        }
        Column {
            id: others
            x: Theme.gap
            y: list.contentHeight - height - Theme.gap
            width: entries.width

            Entry { objectName: "settings"; icon.name: "Settings"; title: "Settings"; command: screen.viewModel.commandShowSettings }
            Entry {
                objectName: "help"
                visible: screen.viewModel.commandShowHelp.isEnabled
                icon.name: "Help"
                title: "Help"
                command: screen.viewModel.commandShowHelp
            }
        }
    }
    Separator { isVertical: true; x: list.width; height: parent.height }

    ViewRegion {
        objectName: "part"
        focus: true
        anchors { fill: parent; leftMargin: list.width + 1 }
        viewModel: screen.viewModel.parts.selectedItem.value
    }
}
