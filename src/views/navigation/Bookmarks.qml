import QtQuick
import Quillmark.Presentation
import Quillmark.Toolkit
import Quillmark.Views

// List of the document's bookmarks. Tapping one shows its page.
FocusScope {
    id: panel

    required property BookmarksViewModel viewModel

    focus: true

    // qmllint disable unqualified
    component MenuEntry: ListItem {
        width: 232
    }
    // qmllint enable unqualified

    Item {
        id: bar
        width: parent.width
        height: Theme.control + 2 * Theme.tight

        Row {
            x: Theme.gap
            y: Theme.tight

            IconButton {
                objectName: "add"
                icon.name: "Add"
                text: "Add bookmark"
                checked: panel.viewModel.isAddMenuVisible
                onClicked: panel.viewModel.isAddMenuVisible = !checked

                Flyout {
                    objectName: "addMenu"
                    y: parent.height + Theme.tight
                    padding: Theme.tight
                    visible: panel.viewModel.isAddMenuVisible
                    onClosed: panel.viewModel.isAddMenuVisible = false

                    Column {
                        MenuEntry { objectName: "createTop"; text: "At the top"; command: panel.viewModel.commandCreateTop }
                        MenuEntry {
                            objectName: "createAfter"
                            text: "After selected bookmark"
                            command: panel.viewModel.commandCreateAfter
                        }
                        MenuEntry {
                            objectName: "createInside"
                            text: "Inside selected bookmark"
                            command: panel.viewModel.commandCreateInside
                        }
                        MenuEntry { objectName: "createBottom"; text: "At the bottom"; command: panel.viewModel.commandCreateBottom }
                    }
                }
            }
            IconButton { objectName: "edit"; icon.name: "Edit"; text: "Edit"; command: panel.viewModel.commandEdit }
            IconButton {
                objectName: "delete"
                icon.name: "Delete"
                text: "Delete"
                ink: Theme.danger
                command: panel.viewModel.commandDelete
            }
        }
        Row {
            anchors { right: parent.right; rightMargin: Theme.gap }
            y: Theme.tight

            IconButton {
                objectName: "expansion"
                icon.name: "Branches"
                text: "Expand or collapse all"
                checked: panel.viewModel.isModifyingExpansion
                onClicked: panel.viewModel.isModifyingExpansion = !checked

                Flyout {
                    x: parent.width - width
                    y: parent.height + Theme.tight
                    padding: Theme.tight
                    visible: panel.viewModel.isModifyingExpansion
                    onClosed: panel.viewModel.isModifyingExpansion = false

                    Column {
                        MenuEntry { objectName: "expandAll"; text: "Expand all"; command: panel.viewModel.commandExpandAll }
                        MenuEntry { objectName: "collapseAll"; text: "Collapse all"; command: panel.viewModel.commandCollapseAll }
                    }
                }
            }
            IconButton {
                objectName: "sync"
                icon.name: "CurrentPlace"
                text: "Find current page"
                command: panel.viewModel.commandSyncCurrentPage
            }
            IconButton {
                objectName: "follow"
                icon.name: "InStep"
                text: "Follow current page"
                checked: panel.viewModel.isPageSyncingActive
                onClicked: panel.viewModel.isPageSyncingActive = !checked
            }
        }
    }
    RowList {
        id: list
        objectName: "bookmarks"
        anchors { fill: parent; topMargin: bar.height; leftMargin: Theme.gap; rightMargin: Theme.gap }
        focus: true
        model: panel.viewModel.bookmarks.flattenedCollection
        selectedIndex: panel.viewModel.bookmarks.flattenedCollection.indexOf(panel.viewModel.selectedBookmark)
        scrollKey: panel.viewModel
        isWaiting: panel.viewModel.loadingState !== LoadingState.LoadSuccessful
        onPicked: index => panel.viewModel.commandSelect.execute(panel.viewModel.bookmarks.flattenedCollection.at(index))

        ViewTag { tag: "bookmarks" }

        // qmllint disable unqualified
        delegate: TreeItem {
            id: row
            required property BookmarksItemViewModel item
            width: ListView.view.width
            text: item?.name ?? ""
            level: (item?.level ?? 1) - 1
            branch: item?.hasChildren ?? false
            open: item?.isExpanded ?? false
            checked: item?.isSelected ?? false
            onOpenToggled: item.isExpanded = !item.isExpanded
            onClicked: panel.viewModel.commandSelect.execute(item)

            Label {
                visible: row.item?.targetPageNumber > 0
                text: row.item?.targetPageNumber ?? ""
                muted: true
                font.pixelSize: Theme.caption
                Accessible.name: "page " + text
            }
            Item { width: Theme.gap; height: 1 }
        }
        // qmllint enable unqualified
    }
    EmptyListMessage {
        anchors.fill: list
        loadingState: panel.viewModel.loadingState
        isListEmpty: list.count === 0 && panel.viewModel.bookmarks.flattenedCollection.count === 0
        emptyText: "This document has no bookmarks yet."
    }
}
