import QtQuick
import Quillmark.Presentation
import Quillmark.Toolkit
import Quillmark.Views

// Menu panel with the open documents, and the layout of the current one.
Item {
    id: panel

    required property TabsViewModel viewModel

    PanelHeader {
        id: header
        width: parent.width - Theme.control // leaves room for the pin button
        title: "Documents and layout"

        IconButton { objectName: "explore"; icon.name: "Open"; text: "Files and settings"; command: panel.viewModel.commandExplore }
    }
    component Pane: Flickable {
        clip: true
        boundsBehavior: Flickable.StopAtBounds
        ScrollBar.vertical: ScrollBar { }
    }
    Pane { // scrolls only in a low window
        id: pane
        anchors { fill: parent; topMargin: header.height }
        contentHeight: list.height + rest.height

        Pane {
            id: list
            property Item shown: null // row of the current document, which is scrolled into view
            // Minimum height of the list, because the settings below it are rarely used.
            readonly property int minimumListHeight: Math.max(170, 0.6 * pane.height)

            function reveal() {
                if (!shown)
                    return
                documents.forceLayout() // a new row has no position yet
                contentY = Math.min(shown.y, Math.max(contentY, shown.y + shown.height - height))
                pane.contentY = 0
            }

            width: parent.width
            height: Math.min(documents.height, Math.max(minimumListHeight, pane.height - rest.height))
            contentHeight: documents.height
            onShownChanged: Qt.callLater(reveal) // qmllint disable

            // Not a ListView, because that keeps a row for a moment after its tab was closed.
            Column {
                id: documents
                x: Theme.gap
                width: parent.width - 2 * Theme.gap
                spacing: Theme.hair

                // qmllint disable
                Repeater {
                    objectName: "documents"
                    model: panel.viewModel.tabbedDocs

                    FileListItem {
                        id: tab
                        required property TabItemVM item
                        width: documents.width
                        name: item.name
                        detail: [item.hasUnsavedChanges ? "Unsaved changes" : "", item.folder].filter(Boolean).join(" · ")
                        checked: item.isSelected
                        onCheckedChanged: if (checked) list.shown = tab
                        Component.onCompleted: if (checked) list.shown = tab
                        picture: Component {
                            Rectangle {
                                implicitWidth: 40
                                implicitHeight: 52
                                color: Theme.paper
                                border { width: 1; color: Theme.line } // outline for white paper on a white panel
                                ImageAsync {
                                    anchors { fill: parent; margins: 1 }
                                    imageHandler: tab.item.createThumbnailHandler
                                    stretch: ImageAsync.Uniform
                                }
                            }
                        }
                        onClicked: panel.viewModel.commandSelect.execute(item)

                        // The icon of the close button marks unsaved changes.
                        IconButton {
                            objectName: "close"
                            icon.name: tab.item.hasUnsavedChanges && !tab.hovered && !tab.checked ? "Changed" : "Close"
                            iconSize: Theme.iconSmall
                            text: "Close"
                            command: tab.item.commandClose
                        }
                    }
                }
                // qmllint enable
            }
        }
        Column {
            id: rest
            y: list.height
            width: parent.width
            bottomPadding: Theme.margin

            ListItem {
                objectName: "closeAll"
                x: Theme.gap
                width: parent.width - 2 * Theme.gap
                visible: panel.viewModel.commandCloseAll.isEnabled
                icon.name: "Close"
                text: "Close all"
                command: panel.viewModel.commandCloseAll
            }
            Item { width: 1; height: Theme.gap }
            Separator { visible: layout.content; width: parent.width }
            ViewRegion {
                id: layout
                x: Theme.margin
                width: parent.width - 2 * Theme.margin
                viewModel: panel.viewModel.viewAndLayoutDoc
                view: "ViewAndLayout"
            }
            Toggle {
                objectName: "favourites"
                focusPolicy: Qt.TabFocus // a click leaves the keyboard focus on the page
                x: Theme.margin - Theme.inset
                width: parent.width - 2 * x
                visible: layout.content !== null
                text: "Favorite tools"
                checked: panel.viewModel.areFavouritesVisible
                onEdited: value => panel.viewModel.areFavouritesVisible = value
            }
        }
    }
}
