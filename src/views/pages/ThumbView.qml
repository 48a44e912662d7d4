import QtQuick
import Quillmark.Presentation
import Quillmark.Toolkit
import Quillmark.Views

// Pages as thumbnails. Tapping one opens the page. In edit mode, tapping selects pages, dragging moves them, and the
// strip below has the commands for the selected ones.
FocusScope {
    id: control

    property alias pages: code.pages
    property alias selectedPages: code.selectedPages
    property alias isToolbarVisible: code.isToolbarVisible
    property alias isEditModeEnabled: code.isEditModeEnabled
    property alias commandThumbTapped: code.commandThumbTapped
    property alias commandRotatePages: code.commandRotatePages
    property alias commandDuplicatePages: code.commandDuplicatePages
    property alias commandDeletePages: code.commandDeletePages
    property alias commandPageReorder: code.commandPageReorder
    property Command commandClearAnnotations: null
    property Command commandFlattenAnnotations: null
    property Command commandInsertPages: null
    property InsertPageOptionsViewModel insertOptions: null
    property real zoom: 100 // thumbnail size in percent of 160 × 175
    property bool scrollsOnlyIfHidden: false // scrolls to `focusPage` only if it is out of view
    property int focusPage: 0
    property bool showsFiles: false // shows the names of the files from which the pages come
    readonly property ThumbViewCode code: code

    property IThumbVM _focused: null

    function showFocusPage() {
        const page = code.pages?.at(focusPage - 1) ?? null
        if (!page || page === _focused) // does not scroll if only the number of the page has changed
            return
        _focused = page
        list.beginAt(focusPage - 1)
        scrollsOnlyIfHidden ? list.showItem(focusPage - 1) : list.scrollTo(focusPage - 1)
    }

    function scrollTo(index: int) { list.scrollTo(index) }

    Keys.onDeletePressed: code.hasSelection && code.deletePages()
    onFocusPageChanged: Qt.callLater(showFocusPage) // qmllint disable

    ThumbViewCode { id: code }

    // qmllint disable
    ReadOut {
        active: list.activeFocus
        cause: list.selection.count
        text: (list.selection.count === 0 ? "No page" : menuButton.text) + " selected"
    }
    ItemList {
        id: list
        objectName: "list"
        anchors.fill: parent
        focus: true
        items: code.pages
        selectedItems: code.selectedPages
        isMultiple: true
        covered: strip.visible ? strip.height + 2 * Theme.gap : 0
        itemWidth: Math.floor(control.zoom / 100 * 160) // whole pixels, because scaled images are blurred and slow
        itemHeight: itemWidth + 15
        canReorder: code.isEditModeEnabled && !code.isSelectingRange && code.commandPageReorder
        dragImage: Item {
            id: sheet
            readonly property IThumbVM page: code.pages.at(list.reorder.pressedIndex) ?? null
            readonly property real pageRotation: page?.rotationInDegrees ?? 0
            ImageAsync {
                anchors.centerIn: parent
                width: sheet.pageRotation % 180 === 0 ? parent.width : parent.height
                height: sheet.pageRotation % 180 === 0 ? parent.height : parent.width
                rotation: sheet.pageRotation
                stretch: ImageAsync.Uniform
                subject: sheet.page
                imageHandler: sheet.page?.createThumbnailHandler
            }
        }
        onReordering: code.rememberOrder()
        onReordered: code.reorder()
        onColumnsChanged: visiblePages.start()
        onLongPressed: index => control.commandDeletePages && options.openFor(control.pages.at(index), list.view.itemAtIndex(index))

        delegate: ImageListItem {
            id: thumb
            required property int index
            required property IThumbVM item
            readonly property string file: control.showsFiles && item.isHero ? item.description + ", " : ""

            width: list.cellWidth
            height: list.itemHeight
            title: file + (index + 1)
            Accessible.name: file + "Page " + (index + 1)
            imageSize: item.imageSize
            imageRotation: item.rotationInDegrees
            imageHandler: item.createThumbnailHandler
            subject: item
            isSelected: code.isEditModeEnabled ? list.isSelected(item) : item.isHero
            first: item.isHero
            choosing: code.isEditModeEnabled
            isDragged: list.isItemDragged(index)
            focusPolicy: code.isEditModeEnabled ? Qt.ClickFocus : Qt.NoFocus // so that Delete works after a click
            onClicked: list.isLongPressed || code.tap(index) || list.press(index)
            Keys.onReturnPressed: event => event.isAutoRepeat || clicked()
            Keys.onEnterPressed: event => Keys.returnPressed(event)

            IconButton {
                visible: control.commandDeletePages && (thumb.hovered || thumb.checked)
                focusPolicy: Qt.NoFocus // keyboard users open this menu with the Menu key instead
                icon.name: "More"
                text: "More"
                onClicked: options.openFor(thumb.item, this)
            }
        }

        Shortcut {
            sequences: [StandardKey.SelectAll]
            enabled: list.activeFocus && code.isEditModeEnabled
            onActivated: list.selection.selectAll()
        }
        Connections {
            target: list.view
            function onContentYChanged() {
                visiblePages.running || visiblePages.start()
                pageOptions.isInserting || options.close() // otherwise, the menu would stay next to another page
            }
            function onCountChanged() { visiblePages.running || visiblePages.start() }
        }
        Connections {
            target: code.pages
            function onRowsMoved() { visiblePages.running || visiblePages.start() }
        }
        Timer {
            id: visiblePages
            interval: 175
            running: true
            onTriggered: code.updateVisiblePages(list.view.contentY, list.height, list.itemHeight, list.columns)
        }
    }

    Flyout {
        id: options
        objectName: "pageMenu"
        property IThumbVM page: null
        function openFor(shown: IThumbVM, button: Item) {
            page = shown
            parent = button
            open()
        }
        y: parent ? parent.height : 0
        padding: Theme.tight
        onClosed: pageOptions.isInserting = false
        PageOptions {
            id: pageOptions
            width: isInserting ? 304 : 232
            page: options.page
            commandInsertPages: control.commandInsertPages
            insertOptions: control.insertOptions
            code: code
            commandClearAnnotations: control.commandClearAnnotations
            commandFlattenAnnotations: control.commandFlattenAnnotations
            onChosen: options.close()
        }
    }

    component PagesButton: IconButton {
        enabled: code.hasSelection
        // The button is disabled when the selected pages were deleted. If it had the focus, the list gets it.
        onEnabledChanged: enabled || focus && control.activeFocus && list.forceActiveFocus()
    }
    ToolStrip {
        id: strip
        objectName: "strip"
        anchors { horizontalCenter: parent.horizontalCenter; bottom: parent.bottom; bottomMargin: Theme.gap }
        visible: code.isToolbarVisible && code.isEditModeEnabled && !code.isSelectingRange

        PagesButton { objectName: "unselect"; icon.name: "Close"; text: "Deselect"; onClicked: list.selection.selectNone() }
        PushButton {
            id: menuButton
            objectName: "menu"
            width: Math.max(124, implicitWidth)
            quiet: true
            checked: menu.visible
            icon.name: "ArrowUp"
            LayoutMirroring.enabled: true
            LayoutMirroring.childrenInherit: true
            text: list.selection.count === 0 ? "Select" : list.selection.count === 1 ? "1 page" : "%1 pages".arg(list.selection.count)
            onClicked: {
                code.showSelectionMenu()
                menu.open()
            }

            Flyout {
                id: menu
                y: -height - Theme.gap
                padding: Theme.tight
                onClosed: if (code.toolbarState === ToolbarState.SelectionMenu) code.endMenu()

                Column {
                    width: 200
                    component Entry: ListItem { width: parent?.width ?? 0; onClicked: menu.close() }
                    Entry { objectName: "all"; text: "All"; onClicked: list.selection.selectAll() }
                    Entry { objectName: "none"; text: "None"; onClicked: list.selection.selectNone() }
                    Entry { objectName: "invert"; text: "Invert selection"; onClicked: list.selection.invert() }
                    Entry { objectName: "range"; text: "Range"; onClicked: code.selectRange() }
                }
            }
        }
        ToolGap { }
        PagesButton { objectName: "rotateLeft"; icon.name: "RotateLeft"; text: "Rotate left"; onClicked: code.rotate(false) }
        PagesButton { objectName: "rotateRight"; icon.name: "RotateRight"; text: "Rotate right"; onClicked: code.rotate(true) }
        PagesButton { objectName: "duplicate"; icon.name: "PageDuplicate"; text: "Duplicate"; onClicked: code.duplicatePages() }
        ToolGap { }
        PagesButton { objectName: "delete"; icon.name: "Delete"; text: "Delete"; ink: Theme.danger; onClicked: code.deletePages() }
    }
    ToolStrip {
        anchors { horizontalCenter: parent.horizontalCenter; bottom: parent.bottom; bottomMargin: Theme.gap }
        visible: code.isSelectingRange

        Label {
            height: Theme.control
            leftPadding: Theme.inset
            rightPadding: Theme.inset
            verticalAlignment: Text.AlignVCenter
            text: code.toolbarState === ToolbarState.RangeSelectFirstTip ? "Tap the first page" : "Tap the last page"
        }
        PushButton { objectName: "cancelRange"; quiet: true; text: "Cancel"; onClicked: code.endMenu() }
    }
    // qmllint enable
}
