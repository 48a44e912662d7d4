import QtQuick
import Quillmark.Presentation
import Quillmark.Toolkit
import Quillmark.Views

// Screen with all pages of the document, to select, rotate, copy, move and delete them.
ScreenFrame {
    id: screen

    required property PageManagerVM viewModel

    component OtherDocument: PushButton { // shows only its icon in a narrow window
        id: button
        property string title
        width: text === "" ? Theme.control : implicitWidth
        leftPadding: text === "" ? 0 : Theme.margin
        rightPadding: leftPadding
        text: screen.width < 900 ? "" : title // qmllint disable unqualified
        Accessible.name: title
        ButtonToolTip { text: button.text === "" ? button.title : "" }
    }

    color: Theme.desk
    title: "All pages"
    onBack: viewModel.commandExit.execute()
    actions: [
        Row {
            visible: screen.width >= 480
            height: Theme.control
            rightPadding: Theme.margin
            spacing: Theme.gap
            IconPresenter { anchors.verticalCenter: parent.verticalCenter; name: "Pages"; size: Theme.iconSmall; color: Theme.textMuted }
            ValueSlider {
                objectName: "zoom"
                width: Math.min(160, screen.width - 420) // leaves room for the title and the buttons
                typed: false
                from: 60
                to: 200
                stepSize: 10
                name: "Thumbnail size"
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
        OtherDocument {
            objectName: "import"
            icon.name: "Import"
            title: "Copy pages from…"
            command: screen.viewModel.commandImportPages
            commandParameter: thumbs.selectedPages.at(thumbs.selectedPages.count - 1)
        },
        OtherDocument {
            objectName: "merge"
            icon.name: "Merge"
            title: "Merge with…"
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
        zoom: screen.width < 480 ? 100 : 121 // shows two pages side by side even in a narrow window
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
