import QtQuick
import Quillmark.Presentation
import Quillmark.Toolkit
import Quillmark.Views

// Menu panel with the pages of the document. Tapping one shows it.
Item {
    id: panel

    required property PageManagerVM viewModel

    PanelHeader {
        id: header
        width: parent.width - Theme.control // leaves room for the pin button
        title: "Pages"

        IconButton { objectName: "showAll"; icon.name: "FitAll"; text: "All pages"; command: panel.viewModel.commandShow }
    }
    ThumbView {
        objectName: "thumbs"
        anchors { fill: parent; topMargin: header.height; leftMargin: Theme.gap; rightMargin: Theme.gap }
        zoom: width / 2 / 1.6
        isToolbarVisible: false
        isEditModeEnabled: false
        scrollsOnlyIfHidden: true
        pages: panel.viewModel.pages
        focusPage: panel.viewModel.focussedPage
        commandThumbTapped: panel.viewModel.commandNavigateToPage
        commandRotatePages: panel.viewModel.commandRotatePages
        commandDeletePages: panel.viewModel.commandDeletePages
        commandInsertPages: panel.viewModel.commandInsertPages
        insertOptions: panel.viewModel.insertOptions
        commandClearAnnotations: panel.viewModel.commandClearAnnots
        commandFlattenAnnotations: panel.viewModel.commandFlattenAnnots
    }
}
