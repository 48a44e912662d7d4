import QtQuick
import QtQuick.Templates as T
import Quillmark.Presentation
import Quillmark.Toolkit
import Quillmark.Views

// Screen with all settings: a list of topics on the left, and the settings of the selected topic next to it.
ScreenFrame {
    id: screen

    required property SettingsViewModel viewModel
    readonly property bool isNarrow: width < 800 // shows only the icons of the list

    title: "Settings"
    onBack: viewModel.commandExit.execute()

    Shortcut { sequence: "Ctrl+Shift+F12"; onActivated: screen.viewModel.commandDebugGarbageCollect.execute() }

    // qmllint disable unqualified
    ListView {
        id: pages
        objectName: "pages"
        x: Theme.gap
        width: screen.isNarrow ? 48 : 280
        height: parent.height
        spacing: Theme.hair
        boundsBehavior: Flickable.StopAtBounds
        focus: true
        activeFocusOnTab: true
        model: screen.viewModel.parts.items
        currentIndex: screen.viewModel.parts.selectedIndex.value
        Keys.onUpPressed: screen.viewModel.parts.selectedIndex.value = Math.max(0, currentIndex - 1)
        Keys.onDownPressed: screen.viewModel.parts.selectedIndex.value = Math.min(count - 1, currentIndex + 1)
        delegate: NavigationItem {
            required property SettingsPage item
            required property int index

            width: ListView.view.width
            icon.name: item.iconName
            title: item.name
            iconOnly: screen.isNarrow
            checked: item.isSelected
            onClicked: screen.viewModel.parts.selectedIndex.value = index
        }
    }
    // qmllint enable unqualified
    Separator { isVertical: true; x: pages.width + 2 * Theme.gap; height: parent.height }

    Flickable {
        id: scroller
        objectName: "scroller"
        anchors { fill: parent; leftMargin: pages.width + 2 * Theme.gap }
        contentHeight: column.height + Theme.wide
        boundsBehavior: Flickable.StopAtBounds
        clip: true
        T.ScrollBar.vertical: ScrollBar { }

        ViewRegion {
            id: column
            objectName: "column"
            x: (scroller.width - width) / 2
            width: Math.min(620, scroller.width - 2 * Theme.gap)
            height: implicitHeight
            viewModel: screen.viewModel.parts.selectedItem.value
            onViewModelChanged: scroller.contentY = 0
        }
    }
}
