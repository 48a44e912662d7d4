import QtQuick
import Quillmark.Presentation
import Quillmark.Toolkit
import Quillmark.Views

// What can be done with the selection, and the colours and sizes of the selected things. It covers the view of the
// document, and leaves the selection in sight.
Item {
    id: menu

    required property SelectionMenuVM viewModel
    property rect selection // where it stands here
    property rect covered // nobody could reach what lies there
    readonly property size room: Qt.size(width, height)

    visible: selection.width > 0 && selection.right > 0 && selection.left < width && selection.bottom > 0 && selection.top < height
             && (viewModel.selectedElementCount > 0 || viewModel.textIsSelected)

    SelectionMenuCode { id: code }

    // Lies over the page, which is not to hear of what is pressed here.
    component Sheet: Surface {
        property rect place
        readonly property bool passesWheel: true // it moves with the page, and may come to lie under the mouse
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
                width: Math.ceil(implicitWidth) // or the thin lines behind it would lie between two pixels
                height: Theme.control
                rightPadding: Theme.gap
                text: menu.viewModel.selectedElementCount
                font.weight: Font.DemiBold
            }
            MenuGap { }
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
                Accessible.description: "" // its name tells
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
            MenuGap { visible: menu.viewModel.selectedElementCount > 0 }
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

    component MenuButton: IconButton { focusPolicy: Qt.TabFocus } // the keys keep turning the pages after a click
    component MenuGap: Item {
        width: 9
        height: Theme.control
        Separator { standing: true; anchors.centerIn: parent }
    }
}
