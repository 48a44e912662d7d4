import QtQuick
import Quillmark.Presentation
import Quillmark.Radial
import Quillmark.Toolkit
import Quillmark.Viewer
import Quillmark.Views

// Main screen of the window: the open document, and the controls around it. Some of them fade out if they are not used
// for a while.
FocusScope {
    id: screen

    required property WorkspaceViewModel viewModel
    readonly property DocumentViewer viewer: (documentRegion.content as Document)?.viewer ?? null
    readonly property bool isDrawing: viewer?.isDrawing ?? false // the layout must not change during a stroke
    readonly property bool isDocumentFree: !viewModel.overlayVM && !viewModel.dialogVM
    readonly property bool arePagesFree: !viewModel.dialogVM && viewModel.overlayVM as PageManagerVM !== null

    // Widths of the controls at the sides of the document. An open panel covers the document, unless it is pinned and
    // the window is wide. The document is then next to the panel.
    readonly property int strip: Theme.rail + Theme.gap
    readonly property bool isPanelPinned: viewModel.menuVM.pinningState.value === MainMenuVisibility.Full
    readonly property bool isPanelBeside: isPanelPinned && width >= 900
    readonly property int coveringPanelWidth: isPanelPinned && !isPanelBeside && width >= 800 ? Theme.sidePanel : 0
    readonly property int menuWidth: strip + Theme.gap + (isPanelBeside ? Theme.sidePanel : 0)
    readonly property bool isPanelOpen: viewModel.menuVM.visibilityState.value === MainMenuVisibility.Full
    // Width of the area on the left in which controls cover the document. Pages extend into this area only if they are
    // too wide for the rest. It is 0 if the main menu or its panel is pinned.
    readonly property real margin: viewModel.menuVM.pinningState.value === MainMenuVisibility.Minimized ? freeRegion.x : 0
    readonly property int favourites: viewModel.favouritesVisibility.value
    readonly property bool isLocked: viewModel.documentVM?.loadingState === DocLoadingState.PasswordRequired
    readonly property bool isEditingStyle: viewModel.documentVM?.selectionMenuVM.isEditing ?? false

    focus: true
    Keys.onEscapePressed: code.closeFrontmost()
    onIsPanelOpenChanged: isPanelOpen || code.returnFocus()

    WorkspaceCode { id: code; viewModel: screen.viewModel; menu: menuRegion; pages: documentRegion }

    // qmllint disable unqualified
    // Control that fades out while the user is idle or writing, unless the control is in use.
    component Fading: FocusScope {
        property bool isWanted: true
        property bool isUsed: false
        readonly property bool letsWheelThrough: true
        readonly property bool isShown: isWanted && (code.isAwake || isUsed || focus)

        width: childrenRect.width
        height: childrenRect.height
        enabled: isShown // otherwise, it would intercept strokes while it fades out
        opacity: isShown ? 1 : 0
        visible: isShown || opacity > 0
        Behavior on opacity { NumberAnimation { duration: isShown ? Theme.quick : Theme.slow } }
    }
    component Key: Shortcut {
        required property Command command
        enabled: !screen.viewModel.dialogVM
        autoRepeat: false // otherwise, holding Ctrl+W would close all documents
        onActivated: command.execute()
    }
    component DocumentKey: Key { enabled: screen.isDocumentFree } // must not change a document that the user cannot see
    component EditKey: Key { enabled: screen.isDocumentFree || screen.arePagesFree }
    // qmllint enable unqualified

    // The document and its controls. This is a focus scope, so that the same item has the focus again after a dialog.
    FocusScope {
        id: desk
        anchors.fill: parent
        focus: true
        enabled: screen.isDocumentFree
        visible: !overlayRegion.content // otherwise, screen readers and hovering would reach covered items
        onEnabledChanged: enabled && forceActiveFocus()
        onVisibleChanged: visible && documentRegion.forceActiveFocus()

        Item { // area for the floating controls
            id: freeRegion
            readonly property bool isLeft: screen.favourites === FavouriteToolsVisibility.LeftVisible
            anchors {
                fill: screen.isDrawing ? null : parent
                leftMargin: screen.menuWidth + screen.coveringPanelWidth + (isLeft ? screen.strip : 0)
                rightMargin: screen.favourites === FavouriteToolsVisibility.RightVisible ? screen.strip + Theme.gap : 0
            }
        }
        ViewRegion {
            id: documentRegion
            objectName: "document"
            anchors { fill: screen.isDrawing ? null : freeRegion; leftMargin: -screen.coveringPanelWidth }
            focus: true
            viewModel: screen.viewModel.documentVM
            isRecyclingEnabled: true

            // Background for the image of the document that `frost` captures and blurs. The software renderer captures
            // images without transparency, so that the area around the pages would be black.
            Rectangle { z: -1; anchors.fill: parent; visible: frost.visible; color: Theme.desk }
        }

        // qmllint disable unqualified
        component Covering: Binding {
            target: screen.viewer
            when: screen.viewer !== null && !screen.isDrawing
            restoreMode: Binding.RestoreNone
        }
        Covering { property: "coveredWidth"; value: (screen.isPanelOpen && !screen.isPanelBeside ? Theme.sidePanel : 0) + screen.margin }
        Covering { property: "margin"; value: screen.margin }
        Binding {
            target: documentRegion.content as Document
            when: screen.viewer !== null
            property: "covered"
            readonly property rect disc: radialMenu.covered
            value: Qt.rect(disc.x - documentRegion.x, disc.y, disc.width, disc.height)
        }

        Loader {
            id: protractor
            anchors.fill: freeRegion
            active: screen.viewModel.protractor.isProtactorActive.value && screen.viewer
            sourceComponent: RadialDial { viewModel: screen.viewModel; viewer: screen.viewer; menu: radialMenu }
        }
        // qmllint enable unqualified

        RadialHud {
            anchors { fill: documentRegion; topMargin: Theme.gap }
            viewModel: screen.viewModel
            document: screen.viewModel.documentVM
        }

        Fading {
            anchors { bottom: parent.bottom; horizontalCenter: documentRegion.horizontalCenter; bottomMargin: Theme.gap }
            isWanted: screen.viewModel.pageCount > 0 && !screen.isEditingStyle || indicator.isEditMode
            isUsed: indicator.isEditMode

            Surface {
                width: pager.width + 2 * Theme.tight
                height: 48
                radius: height / 2

                MouseArea { anchors.fill: parent; hoverEnabled: true } // keeps mouse events away from the page
                Row {
                    id: pager
                    x: Theme.tight
                    anchors.verticalCenter: parent.verticalCenter

                    IconButton {
                        objectName: "back"
                        radius: height / 2
                        visible: screen.viewModel.isNavigationHistoryEnabled.value && screen.viewModel.commandPageHistoryBack.isEnabled
                        focusPolicy: Qt.TabFocus
                        icon.name: "Back"
                        text: "Go back"
                        command: screen.viewModel.commandPageHistoryBack
                    }
                    PageIndicator {
                        id: indicator
                        objectName: "pageIndicator"
                        visible: screen.viewModel.isPageIndicatorEnabled || isEditMode
                        pageNumber: screen.viewModel.currentPage
                        pageCount: screen.viewModel.pageCount
                        onPageChanged: page => screen.viewModel.changePage(page)
                        onIsEditModeChanged: isEditMode || documentRegion.forceActiveFocus()
                    }
                    IconButton {
                        objectName: "allPages"
                        radius: height / 2
                        focusPolicy: Qt.TabFocus
                        icon.name: "Pages"
                        text: "All pages"
                        command: screen.viewModel.commandShowPageManager
                    }
                }
            }
        }

        Fading {
            anchors { right: parent.right; bottom: parent.bottom; margins: Theme.gap }
            isWanted: screen.viewModel.isZoomEnabled.value && screen.viewModel.documentVM !== null
            isUsed: zoom.isUsed

            ZoomControls { id: zoom; viewModel: screen.viewModel }
        }

        ViewRegion {
            objectName: "favourites"
            readonly property bool isLeft: screen.favourites === FavouriteToolsVisibility.LeftVisible
            visible: isLeft || screen.favourites === FavouriteToolsVisibility.RightVisible
            // On the left side, the strip is next to a pinned panel, because the panel would cover it permanently.
            x: !isLeft ? parent.width - width - Theme.gap : screen.viewModel.favouriteToolsVM.isPadded ? Theme.gap
                : screen.strip + Theme.gap + (screen.isPanelPinned ? Theme.sidePanel : 0)
            // Height that is available for the strip. On the right side, the zoom controls are below it.
            readonly property real room: isLeft ? parent.height : parent.height - zoom.height - 2 * Theme.margin
            y: Math.max(Theme.gap, Math.min(Math.round((parent.height - height) / 2) - Theme.control, room - height))
            height: Math.min(implicitHeight, room - Theme.gap)
            viewModel: screen.viewModel.favouriteToolsVM
        }
        RadialMenu {
            id: radialMenu
            objectName: "radialMenu"
            readonly property bool letsWheelThrough: true
            container: freeRegion
            pages: documentRegion
            // To the left of the zoom controls. In a narrow window, the radial menu covers the zoom controls.
            anchors {
                right: parent.right
                bottom: parent.bottom
                rightMargin: Math.max(0, Math.min(screen.strip + 2 * Theme.gap, parent.width - screen.menuWidth - width))
                bottomMargin: 2 * Theme.wide
            }
            visible: screen.viewModel.documentVM !== null && !screen.isLocked && !screen.isEditingStyle
            viewModel: screen.viewModel
            onTypingEnded: documentRegion.forceActiveFocus()
        }
        RotaryDialMenu {
            objectName: "rotaryDialMenu"
            anchors.centerIn: freeRegion
            viewModel: screen.viewModel
        }
        ViewRegion {
            id: menuRegion
            objectName: "menu"
            height: parent.height
            viewModel: screen.viewModel.menuVM
        }
        BackDrop {
            id: frost
            anchors.fill: documentRegion
            visible: dropArea.containsDrag && screen.isDocumentFree && screen.viewModel.documentVM !== null
            source: documentRegion
            tintColor: Theme.scrim
        }
    }
    ViewRegion {
        id: overlayRegion
        objectName: "overlay"
        anchors.fill: parent
        enabled: !screen.viewModel.dialogVM
        onEnabledChanged: enabled && content && forceActiveFocus()
        onContentChanged: content && enabled && forceActiveFocus() // an open dialog keeps the focus
        view: screen.viewModel.overlayVM as PageManagerVM ? "PageManager" : ""
        viewModel: screen.viewModel.overlayVM
    }

    DropArea {
        id: dropArea
        anchors.fill: parent
        enabled: !screen.viewModel.dialogVM
        keys: ["text/uri-list"]
        onEntered: drag => code.canDrop(drag.urls) ? drag.accept(Qt.CopyAction) : drag.accepted = false
        onPositionChanged: drag => drag.accept(Qt.CopyAction) // a MoveAction might make the drag source delete its file
        onDropped: drop => code.drop(drop.urls)
    }
    Rectangle { anchors.fill: parent; visible: dropArea.containsDrag && !frost.visible; color: Theme.scrim }
    ValueDisplay {
        anchors.centerIn: parent
        visible: dropArea.containsDrag
        text: "Open (Readonly)"
    }

    ModalDialog { anchors.fill: parent; workspace: screen.viewModel }

    // List of the running operations, at the upper edge of the window, or in the middle if no document is open. Menus
    // and dialogs are shown in front of it.
    Column {
        readonly property Document document: documentRegion.content as Document
        readonly property ScreenFrame frame: overlayRegion.content as ScreenFrame
        readonly property bool isEdgeTaken: frame ? x + width > frame.actionRow.x : document?.hasNotice ?? false

        parent: overlayRegion.content ? overlayRegion : document?.room ?? documentRegion
        z: 1
        x: Math.min((parent.width - width) / 2, parent.width - width) // keeps the right end visible
        y: parent === documentRegion ? (parent.height - height) / 2 : isEdgeTaken ? Theme.control + 2 * Theme.gap : Theme.gap
        spacing: Theme.gap
        // qmllint disable unqualified
        Repeater {
            model: screen.viewModel.runningOperations
            Loading {
                required property int index
                required property string item
                objectName: "work"
                anchors.horizontalCenter: parent?.horizontalCenter
                visible: opacity > 0 && index < 3 // shows at most three, because many files may be opened at once
                text: item
            }
        }
        // qmllint enable unqualified
    }

    Key { sequence: "Ctrl+Shift+Tab"; autoRepeat: true; command: screen.viewModel.commandPreviousDocument }
    Key { sequence: "Ctrl+Tab"; autoRepeat: true; command: screen.viewModel.commandNextDocument }
    DocumentKey { sequence: "Alt+Right"; autoRepeat: true; command: screen.viewModel.commandPageHistoryForward }
    DocumentKey { sequence: "Alt+Left"; autoRepeat: true; command: screen.viewModel.commandPageHistoryBack }
    EditKey { sequences: ["Ctrl+Y", "Ctrl+Shift+Z"]; autoRepeat: true; command: screen.viewModel.commandRedo }
    EditKey { sequence: "Ctrl+Z"; autoRepeat: true; command: screen.viewModel.commandUndo }
    DocumentKey { sequence: "Ctrl+Shift+W"; command: screen.viewModel.commandCloseAllDocuments }
    DocumentKey { sequence: "Ctrl+W"; command: screen.viewModel.commandCloseDocument }
    DocumentKey { sequence: "Ctrl+Shift+S"; command: screen.viewModel.commandSaveAs }
    EditKey { sequence: "Ctrl+S"; command: screen.viewModel.commandSave }
    DocumentKey { sequence: "Ctrl+P"; command: screen.viewModel.commandPrint }
    Key { sequence: "Ctrl+E"; command: screen.viewModel.commandShowExplorer }
    Key { sequence: "Ctrl+O"; command: screen.viewModel.commandOpenFilesBrowser }
    Key { sequence: "Ctrl+M"; command: screen.viewModel.commandToggleMainMenuPinned }
    Key { sequence: "F1"; command: screen.viewModel.commandShowHelp }
    Key { sequence: "Ctrl+T"; command: screen.viewModel.commandToggleFavourites }
    DocumentKey { sequence: "Ctrl+Shift+E"; command: screen.viewModel.commandShowShare }
    Key { sequence: "Ctrl+,"; command: screen.viewModel.commandShowSettings }
    DocumentKey {
        sequence: "Ctrl+H"
        command: screen.viewModel.menuVM.commandShowMarkupHistory
        onActivated: ViewTags.focus("annotations")
    }
    DocumentKey { sequence: "Ctrl+B"; command: screen.viewModel.menuVM.commandShowBookmarks; onActivated: ViewTags.focus("bookmarks") }
    DocumentKey { sequence: "Ctrl+F"; command: screen.viewModel.menuVM.commandShowSearch; onActivated: ViewTags.focus("search") }
    Shortcut {
        sequence: "Ctrl+G"
        enabled: screen.isDocumentFree && screen.viewModel.documentVM !== null
        onActivated: indicator.isEditMode = true
    }
}
