import QtQuick
import Quillmark.Presentation
import Quillmark.Toolkit
import Quillmark.Views

// Part of the explorer with the pinned folders. Each open folder has its own column. Scrolls to the last column.
Flickable {
    id: part

    required property UserFoldersViewModel viewModel

    clip: true
    boundsBehavior: Flickable.StopAtBounds

    ScrollAnchor { view: part; isAcross: true }
    Timer { // delayed, so that nothing moves during a double click
        id: settling
        interval: Application.styleHints.mouseDoubleClickInterval
        onTriggered: part.contentWidth = columns.width
    }

    Row {
        id: columns
        height: part.height
        onWidthChanged: settling.restart()

        FolderColumn {
            id: folders
            objectName: "folders"
            focus: true
            items: part.viewModel.folders
            scrollKey: "folders"

            // qmllint disable unqualified
            footer: Column {
                width: (ListView.view?.width ?? 0) - 2 * Theme.gap

                ListItem {
                    objectName: "add"
                    width: parent.width
                    icon.name: "Add"
                    text: "Pin a folder"
                    command: part.viewModel.commandAddDirectory
                }
                Label {
                    visible: folders.count === 0
                    width: parent.width
                    padding: Theme.inset
                    muted: true
                    wrapMode: Text.Wrap
                    text: "Pinned folders appear here."
                }
            }
            // qmllint enable unqualified
        }
        ViewRegion { objectName: "content"; height: parent.height; viewModel: part.viewModel.folders.selectedItem.value }
    }
}
