import QtQuick
import Quillmark.Presentation
import Quillmark.Toolkit
import Quillmark.Views

// All pages of the open document over the whole window: choose, turn, copy, move, delete.
ScreenFrame {
    id: screen

    required property PageManagerVM viewModel

    color: Theme.desk
    title: "All pages"
    onBack: viewModel.commandExit.execute()
    actions: [
        Row {
            height: Theme.control
            rightPadding: Theme.margin
            spacing: Theme.gap
            IconPresenter { anchors.verticalCenter: parent.verticalCenter; name: "Pages"; size: Theme.iconSmall; color: Theme.textMuted }
            ValueSlider {
                objectName: "zoom"
                width: 160
                typed: false
                from: 60
                to: 200
                value: thumbs.zoom
                onMoved: value => thumbs.zoom = value
            }
            IconPresenter {
                anchors.verticalCenter: parent.verticalCenter
                name: "LayoutSingle"
                size: Theme.iconSmall
                color: Theme.textMuted
            }
        },
        IconButton {
            objectName: "import"
            icon.name: "Import"
            text: "Copy pages from another document"
            command: screen.viewModel.commandImportPages
        },
        IconButton {
            objectName: "merge"
            icon.name: "Merge"
            text: "Merge with other documents"
            command: screen.viewModel.commandMergeDoc
        },
        IconButton {
            objectName: "edit"
            icon.name: "Edit"
            text: "Select and edit pages"
            checked: thumbs.isEditModeEnabled
            onClicked: thumbs.isEditModeEnabled = !thumbs.isEditModeEnabled
        }
    ]

    ThumbView {
        id: thumbs
        objectName: "thumbs"
        anchors { fill: parent; leftMargin: Theme.margin; rightMargin: Theme.margin }
        focus: true
        zoom: 121
        pages: screen.viewModel.pages
        focusPage: screen.viewModel.focussedPage
        commandThumbTapped: screen.viewModel.commandNavigateToPageAndExit
        commandRotatePages: screen.viewModel.commandRotatePages
        commandDuplicatePages: screen.viewModel.commandDuplicatePages
        commandDeletePages: screen.viewModel.commandDeletePages
        commandPageReorder: screen.viewModel.commandPageReorder
        commandInsertPages: screen.viewModel.commandInsertPages
        insertOptions: screen.viewModel.insertOptions
        commandClearAnnotations: screen.viewModel.commandClearAnnots
        commandFlattenAnnotations: screen.viewModel.commandFlattenAnnots
    }
}
