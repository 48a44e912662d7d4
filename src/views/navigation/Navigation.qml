import QtQuick
import Quillmark.Presentation
import Quillmark.Toolkit
import Quillmark.Views

// Menu panel with the bookmarks, the annotations and the text search.
Item {
    id: panel

    required property DocNavigationVM viewModel

    // qmllint disable unqualified
    component PartTab: Tab {
        required property int part
        width: tabs.width / 3
        checked: panel.viewModel.parts.selectedIndex.value === part
        onClicked: panel.viewModel.parts.selectedIndex.value = part
    }
    // qmllint enable unqualified

    PanelHeader {
        id: header
        width: parent.width - Theme.control // leaves room for the pin button
        title: "Bookmarks and search"
    }
    Row {
        id: tabs
        x: Theme.gap
        anchors.top: header.bottom
        width: parent.width - 2 * x

        PartTab { objectName: "bookmarksTab"; part: DocNavigationVM.Bookmarks; text: "Bookmarks" }
        PartTab { objectName: "markupTab"; part: DocNavigationVM.MarkupHistory; text: "Annotations" }
        PartTab {
            objectName: "searchTab"
            part: DocNavigationVM.Search
            text: "Search"
            onClicked: ViewTags.focus("search") // the user can type immediately
        }
    }
    Separator { id: line; anchors.top: tabs.bottom }
    ViewRegion {
        objectName: "part"
        anchors { left: parent.left; right: parent.right; top: line.bottom; bottom: parent.bottom }
        viewModel: panel.viewModel.parts.selectedItem.value
    }
}
