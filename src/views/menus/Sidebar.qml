import QtQuick
import Quillmark.Presentation
import Quillmark.Toolkit
import Quillmark.Views

// Strip of the main menu. Its upper buttons open the panels, the lower ones are switches.
Item {
    id: sidebar

    required property MainMenuVM viewModel
    readonly property int shown: viewModel.visibilityState.value === MainMenuVisibility.Full ? viewModel.subMenu.value?.id ?? 0 : 0
    readonly property int buttonHeight: Math.min(48, (height - 35) / 8) // all eight buttons must fit into a low window

    SidebarCode { id: code }
    Shortcut { sequence: "F11"; autoRepeat: false; onActivated: code.toggleFullscreen(fullscreen.Window.window) }

    // qmllint disable unqualified
    component RailButton: IconButton {
        width: 48
        height: sidebar.buttonHeight
        iconSize: Math.min(Theme.icon, height - Theme.hair)
        hintBeside: true
        focusPolicy: Qt.TabFocus // a click leaves the keyboard focus on the page
    }
    // Button that opens a panel, or closes it if it is open.
    component PanelButton: RailButton {
        required property int panel
        required property Command show
        checked: sidebar.shown === panel
        hintText: checked ? "" : text // the open panel shows its title in the same place
        command: checked && sidebar.viewModel.commandHide.isEnabled ? sidebar.viewModel.commandHide : show
    }
    // qmllint enable unqualified

    Column {
        x: Theme.tight
        y: Theme.tight
        spacing: Theme.hair

        PanelButton {
            objectName: "tabs"
            panel: ViewType.Tabs
            icon.name: "Tabs"
            text: "Documents and layout"
            show: sidebar.viewModel.commandShowTabbedDocuments
        }
        PanelButton {
            objectName: "pages"
            visible: sidebar.viewModel.isDocumentActive
            panel: ViewType.Pages
            icon.name: "Pages"
            text: "Pages"
            show: sidebar.viewModel.commandShowPages
        }
        PanelButton {
            objectName: "options"
            visible: sidebar.viewModel.isDocumentActive
            panel: ViewType.DocumentOptions
            icon.name: "Options"
            text: "Document"
            show: sidebar.viewModel.commandShowDocumentOptions
        }
        PanelButton {
            objectName: "navigation"
            readonly property DocNavigationVM shownParts: sidebar.viewModel.subMenu.value as DocNavigationVM
            visible: sidebar.viewModel.isDocumentActive
            panel: ViewType.DocumentNavigation
            icon.name: "Navigation"
            text: "Bookmarks and search"
            show: sidebar.viewModel.commandShowNavigation
            onClicked: checked && shownParts?.parts.selectedIndex.value === DocNavigationVM.Search && ViewTags.focus("search")
        }
        Item { width: 48; height: 13; Separator { x: 12; y: 6; width: 24 } }
        RailButton { objectName: "save"; icon.name: "Save"; text: "Save"; command: sidebar.viewModel.commandSave }
    }
    Column {
        x: Theme.tight
        anchors { bottom: parent.bottom; bottomMargin: Theme.tight }
        spacing: Theme.hair

        RailButton {
            objectName: "touch"
            visible: sidebar.viewModel.isTouchEnabled
            icon.name: "TouchAnnotation"
            text: "Write with a finger"
            checked: sidebar.viewModel.isAnnotatingWithTouch
            onClicked: sidebar.viewModel.isAnnotatingWithTouch = !checked
        }
        RailButton {
            id: protractor
            objectName: "protractor"
            readonly property Protractor model: sidebar.viewModel.protractor
            visible: sidebar.viewModel.isDocumentActive
            icon.name: "Protractor"
            text: "Protractor"
            checked: model?.isProtactorActive.value ?? false
            onClicked: checked ? model.deactivateProtractor() : model.activateProtractor()
        }
        RailButton {
            id: fullscreen
            objectName: "fullscreen"
            icon.name: checked ? "FullscreenLeave" : "Fullscreen"
            text: checked ? "Exit full screen" : "Full screen"
            Accessible.description: "" // not "on", because the name already depends on the state
            checked: Window.visibility === Window.FullScreen
            onClicked: code.toggleFullscreen(fullscreen.Window.window)
        }
    }
}
