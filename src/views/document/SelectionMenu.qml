import QtQuick
import Quillmark.Presentation
import Quillmark.Toolkit
import Quillmark.Views

// Menu with commands for the selection, and panels for colors and sizes of the selected elements. This item fills the
// document view, and positions the menu so that the selection stays visible.
Item {
    id: menu

    required property SelectionMenuVM viewModel
    property rect selection // area of the selection, in coordinates of this item
    property rect covered // area that other controls cover, and that the menu avoids
    readonly property size room: Qt.size(width, height)

    visible: selection.width > 0 && selection.right > 0 && selection.left < width && selection.bottom > 0 && selection.top < height
             && (viewModel.selectedElementCount > 0 || viewModel.textIsSelected)

    SelectionMenuCode { id: code }

    // Surface over the page. Keeps mouse events away from the page, except for the wheel.
    component Sheet: Surface {
        property rect place
        readonly property bool letsWheelThrough: true
        x: place.x
        y: place.y
        elevation: 2
        MouseArea { anchors.fill: parent; hoverEnabled: true }
    }

    Sheet {
        id: bar
        objectName: "bar"
        place: code.placeBar(menu.selection, menu.room, Qt.size(width, height), menu.covered)
        width: row.width + 2 * Theme.tight
        height: Theme.control + 2 * Theme.tight

        Row {
            id: row
            x: Theme.tight
            anchors.verticalCenter: parent.verticalCenter

            MenuButton { objectName: "unselect"; icon.name: "Close"; text: "Deselect"; command: menu.viewModel.commandUnselectAll }
            Label {
                objectName: "count"
                visible: menu.viewModel.selectedElementCount > 0
                width: Math.ceil(implicitWidth) // otherwise, the separators after it would be blurred
                height: Theme.control
                rightPadding: Theme.gap
                text: menu.viewModel.selectedElementCount
                font.weight: Font.DemiBold
            }
            ToolGap { }
            MenuButton {
                objectName: "copy"
                visible: menu.viewModel.showCopyOption
                icon.name: "Copy"
                text: "Copy"
                command: menu.viewModel.commandCopySelected
            }
            MenuButton {
                objectName: "highlight"
                visible: menu.viewModel.showHighlightOption
                icon.name: "ToolTextHighlight"
                text: "Highlight"
                command: menu.viewModel.commandHighlightSelectedText
            }
            MenuButton {
                objectName: "underline"
                visible: menu.viewModel.showUnderlineOption
                icon.name: "ToolTextUnderline"
                text: "Underline"
                command: menu.viewModel.commandUnderlineSelectedText
            }
            MenuButton {
                objectName: "strikeout"
                visible: menu.viewModel.showStrikeoutOption
                icon.name: "ToolTextStrikeout"
                text: "Strikeout"
                command: menu.viewModel.commandStrikeoutSelectedText
            }
            MenuButton {
                objectName: "squiggle"
                visible: menu.viewModel.showSquiggleOption
                icon.name: "ToolTextSquiggly"
                text: "Squiggly"
                command: menu.viewModel.commandSquiggleSelectedText
            }
            MenuButton {
                objectName: "duplicate"
                visible: menu.viewModel.showDuplicateOption
                icon.name: "Duplicate"
                text: "Duplicate"
                command: menu.viewModel.commandDuplicateSelected
            }
            MenuButton {
                objectName: "edit"
                visible: menu.viewModel.showEditOption
                icon.name: "EditProperties"
                text: "Color and size"
                checked: menu.viewModel.isEditing
                onClicked: menu.viewModel.isEditing = !menu.viewModel.isEditing
            }
            MenuButton {
                objectName: "editText"
                visible: menu.viewModel.showEditTextOption
                icon.name: "Edit"
                text: "Edit text"
                command: menu.viewModel.commandEditTextOfSelected
            }
            MenuButton {
                objectName: "comment"
                visible: menu.viewModel.showCommentOption
                icon.name: "Comment"
                text: menu.viewModel.selectionHasNote ? "Open note" : "Add note"
                Accessible.description: "" // not "on", because the name already depends on the state
                checked: menu.viewModel.selectionHasNote
                command: menu.viewModel.commandCommentSelected
            }
            MenuButton {
                objectName: "flatten"
                visible: menu.viewModel.showFlattenOption
                icon.name: "Flatten"
                text: "Flatten"
                command: menu.viewModel.commandFlattenSelected
            }
            ToolGap { visible: menu.viewModel.selectedElementCount > 0 }
            MenuButton {
                objectName: "delete"
                visible: menu.viewModel.selectedElementCount > 0
                icon.name: "Delete"
                text: "Delete"
                ink: Theme.danger
                command: menu.viewModel.commandDeleteSelected
            }
        }
    }

    Sheet {
        objectName: "panels"
        visible: menu.viewModel.isEditing
        place: code.placePanels(menu.selection, menu.room, bar.place, Qt.size(width, height), menu.covered)
        width: panels.width + 2 * Theme.inset
        height: panels.height + 2 * Theme.inset
        EditAnnotations { id: panels; x: Theme.inset; y: Theme.inset; viewModel: menu.viewModel.editAnnotationsVM }
    }

    component MenuButton: IconButton { focusPolicy: Qt.TabFocus } // a click leaves the keyboard focus on the page
}
