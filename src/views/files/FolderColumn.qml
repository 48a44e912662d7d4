import QtQuick
import Quillmark.Presentation
import Quillmark.Toolkit
import Quillmark.Views

// List of the folders and files on one level of the folder tree.
RowList {
    id: list

    required property SingleSelect items

    signal chosen(DirectoryItem item)

    width: 252
    height: parent?.height ?? 0
    leftMargin: Theme.gap
    rightMargin: Theme.gap
    model: items.items
    currentIndex: items.selectedIndex.value
    Keys.onUpPressed: list.items.selectedIndex.value = Math.max(0, currentIndex - 1)
    Keys.onDownPressed: list.items.selectedIndex.value = Math.min(count - 1, currentIndex + 1)
    onPicked: chosen(items.selectedItem.value)

    Separator { parent: list; isVertical: true; anchors.right: parent.right; height: parent.height }

    // qmllint disable unqualified
    delegate: FileListItem {
        id: row
        required property DirectoryItem item
        readonly property DirectoryViewModel folder: item as DirectoryViewModel
        readonly property FileViewModel file: item as FileViewModel
        width: list.width - 2 * Theme.gap
        icon.name: folder ? "Folder" : file.isImage ? "Image" : "File"
        name: item.name
        checked: item.isSelected && !folder
        within: item.isSelected && folder !== null
        onClicked: {
            // Reloads an empty folder, because its USB drive may be connected now.
            if (item.isSelected && folder?.parts.items.count === 0)
                list.items.selectedItem.value = null
            list.items.selectedItem.value = item
            // Moves the focus to this column. Otherwise, the arrow keys would still work in the previous column.
            list.forceActiveFocus(Qt.MouseFocusReason)
        }
        onDoubleClicked: list.chosen(item)

        IconButton {
            objectName: "unpin"
            visible: row.folder !== null && row.folder.option !== null && (row.hovered || row.within)
            icon.name: "Unpin"
            iconSize: Theme.iconSmall
            text: row.folder?.option?.label ?? ""
            command: row.folder?.option?.command ?? null
        }
        IconPresenter {
            visible: row.folder !== null
            anchors.verticalCenter: parent?.verticalCenter
            name: "ArrowRight"
            size: 16
            color: Theme.textMuted
        }
    }
    // qmllint enable unqualified
}
