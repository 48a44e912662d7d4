import QtQuick
import Quillmark.Presentation
import Quillmark.Toolkit
import Quillmark.Views

// The part of the explorer with the pinned folders. Each level that is opened gets a column of its own; the last one stays in sight.
Flickable {
    id: part

    required property UserFoldersViewModel viewModel

    contentWidth: columns.width
    clip: true
    boundsBehavior: Flickable.StopAtBounds

    ScrollAnchor { view: part; isAcross: true }

    Row {
        id: columns
        height: part.height

        FolderColumn {
            objectName: "folders"
            focus: true
            items: part.viewModel.folders
            scrollKey: "folders"

            // qmllint disable unqualified
            footer: ListItem {
                objectName: "add"
                focusPolicy: Qt.TabFocus
                width: ListView.view?.width ?? 0
                icon.name: "Add"
                text: "Pin a folder"
                command: part.viewModel.commandAddDirectory
            }
            // qmllint enable unqualified
        }
        ViewRegion { objectName: "content"; height: parent.height; viewModel: part.viewModel.folders.selectedItem.value }
    }
}
