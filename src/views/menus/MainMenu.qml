import QtQuick
import Quillmark.Presentation
import Quillmark.Toolkit
import Quillmark.Views

// Strip of buttons that is always visible, and the panel that they open. The headers of the panels leave room for the
// pin button.
Item {
    id: menu

    required property MainMenuVM viewModel
    readonly property bool isOpen: viewModel.visibilityState.value === MainMenuVisibility.Full

    implicitWidth: Theme.rail + (isOpen ? Theme.sidePanel : 0) + 2 * Theme.gap

    Surface {
        anchors { left: parent.left; top: parent.top; bottom: parent.bottom; margins: Theme.gap }
        width: Theme.rail + (menu.isOpen ? Theme.sidePanel : 0)
        Behavior on width { NumberAnimation { duration: Theme.normal; easing.type: menu.isOpen ? Theme.easingIn : Theme.easingOut } }

        MouseArea { // keeps mouse events between the buttons away from the page
            readonly property bool letsWheelThrough: true
            width: Theme.rail + (menu.isOpen ? Theme.sidePanel : 0)
            height: parent.height
            hoverEnabled: true
        }
        Sidebar { width: Theme.rail; height: parent.height; viewModel: menu.viewModel }

        // While a panel opens, its whole area accepts clicks, even where it is not visible yet.
        Item {
            x: Theme.rail
            width: Math.max(1, parent.width - x) // the software renderer does not clip to a width of 0
            height: parent.height
            visible: menu.isOpen || parent.width > x
            clip: true
            containmentMask: menu.isOpen ? panel : null

            Separator { isVertical: true; height: parent.height }
            ViewRegion {
                id: panel
                objectName: "panel"
                x: 1
                width: Theme.sidePanel - 1
                height: parent.height
                viewModel: menu.viewModel.subMenu.value
            }
            IconButton {
                objectName: "pin"
                x: Theme.sidePanel - width - Theme.gap + 2
                y: (Theme.rail - height) / 2
                enabled: menu.viewModel.canTogglePinMenu.value
                checked: menu.viewModel.isSubMenuPinned.value
                icon.name: checked ? "Unpin" : "Pin"
                text: checked ? "Unpin panel" : "Pin panel"
                Accessible.description: "" // not "on", because the name already depends on the state
                onClicked: menu.viewModel.isSubMenuPinned.value = !checked
            }
        }
    }
}
