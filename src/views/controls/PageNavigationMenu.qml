import QtQuick
import Quillmark.Toolkit
import Quillmark.Views

// List of menu items. Selecting one replaces the list with the controls of that item (its "page", which is not a page
// of the document) and a back button.
FocusScope {
    id: menu

    default property list<PageNavigationMenuItem> menuItems
    property PageNavigationMenuItem selectedItem: null

    // Row of the item that was opened last.
    property ListItem _entry: null

    // Opens the page of an item. If the user does this with the keyboard, the focus moves to the page, and `back`
    // returns it to the item.
    function show(entry: ListItem, item: PageNavigationMenuItem) {
        const isByKeys = entry.visualFocus
        _entry = entry
        selectedItem = item
        if (isByKeys)
            backButton.forceActiveFocus(Qt.TabFocusReason)
    }
    function back() {
        const hasKeys = activeFocus
        selectedItem = null
        if (hasKeys && _entry)
            _entry.forceActiveFocus()
    }

    Shortcut { sequence: "Escape"; enabled: menu.visible && menu.enabled && menu.selectedItem !== null; onActivated: menu.back() }

    implicitWidth: Theme.sidePanel
    implicitHeight: selectedItem ? page.implicitHeight : entries.implicitHeight
    onVisibleChanged: visible || back() // goes back when the menu is hidden, so that it shows the list the next time

    Column {
        id: entries
        x: Theme.gap
        width: parent.width - 2 * x
        visible: !menu.selectedItem

        Repeater {
            model: menu.menuItems

            // qmllint disable unqualified
            delegate: ListItem {
                objectName: "entry"
                required property PageNavigationMenuItem modelData
                width: entries.width
                icon.name: modelData.icon
                text: modelData.title
                onClicked: menu.show(this, modelData)

                IconPresenter { name: "ArrowRight"; size: Theme.iconSmall; color: Theme.textMuted }
            }
            // qmllint enable unqualified
        }
    }

    Column {
        id: page
        width: parent.width
        spacing: Theme.gap
        visible: menu.selectedItem

        Row {
            x: Theme.gap
            IconButton { id: backButton; objectName: "backButton"; icon.name: "Back"; text: "Back"; onClicked: menu.back() }
            Label {
                height: Theme.control
                verticalAlignment: Text.AlignVCenter
                text: menu.selectedItem?.title ?? ""
                font.weight: Font.DemiBold
            }
        }
        Loader { objectName: "page"; x: Theme.margin; width: parent.width - 2 * x; sourceComponent: menu.selectedItem?.menuContent ?? null }
    }
}
