import QtQuick
import Quillmark.Toolkit
import Quillmark.Views

// A list of entries. The one that is chosen shows its own page in place of the list, with the way back above it.
Item {
    id: menu

    default property list<PageNavigationMenuItem> menuItems
    property PageNavigationMenuItem selectedItem: null

    function back() { selectedItem = null }

    implicitWidth: Theme.sidePanel
    implicitHeight: selectedItem ? page.implicitHeight : entries.implicitHeight
    onVisibleChanged: visible || back() // begins with the list when it is shown again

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
                onClicked: menu.selectedItem = modelData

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
            IconButton { objectName: "backButton"; icon.name: "Back"; text: "Back"; onClicked: menu.back() }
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
