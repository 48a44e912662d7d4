import QtQuick
import Quillmark.Presentation
import Quillmark.Toolkit
import Quillmark.Views

// What can be done with the selection, and below it the colours and sizes of the selected things. The selection itself
// stays in sight between the two.
Column {
    id: menu

    required property SelectionMenuVM viewModel
    property real room: 0 // the height of the selection

    spacing: room + 2 * Theme.margin
    visible: viewModel.selectedElementCount > 0 || viewModel.textIsSelected

    Surface {
        anchors.horizontalCenter: parent.horizontalCenter
        elevation: 2
        width: row.width + 2 * Theme.tight
        height: Theme.control + 2 * Theme.tight

        Row {
            id: row
            x: Theme.tight
            anchors.verticalCenter: parent.verticalCenter

            IconButton { objectName: "unselect"; icon.name: "Close"; text: "Unselect"; command: menu.viewModel.commandUnselectAll }
            Label {
                objectName: "count"
                visible: menu.viewModel.selectedElementCount > 0
                height: Theme.control
                rightPadding: Theme.gap
                text: menu.viewModel.selectedElementCount
                font.weight: Font.DemiBold
            }
            MenuGap { }
            IconButton { objectName: "copy"; visible: menu.viewModel.showCopyOption; icon.name: "Copy"; text: "Copy"; command: menu.viewModel.commandCopySelected }
            IconButton { objectName: "highlight"; visible: menu.viewModel.showHighlightOption; icon.name: "ToolTextHighlight"; text: "Highlight"; command: menu.viewModel.commandHighlightSelectedText }
            IconButton { objectName: "underline"; visible: menu.viewModel.showUnderlineOption; icon.name: "ToolTextUnderline"; text: "Underline"; command: menu.viewModel.commandUnderlineSelectedText }
            IconButton { objectName: "strikeout"; visible: menu.viewModel.showStrikeoutOption; icon.name: "ToolTextStrikeout"; text: "Strike out"; command: menu.viewModel.commandStrikeoutSelectedText }
            IconButton { objectName: "squiggle"; visible: menu.viewModel.showSquiggleOption; icon.name: "ToolTextSquiggly"; text: "Squiggle"; command: menu.viewModel.commandSquiggleSelectedText }
            IconButton { objectName: "duplicate"; visible: menu.viewModel.showDuplicateOption; icon.name: "Duplicate"; text: "Duplicate"; command: menu.viewModel.commandDuplicateSelected }
            IconButton {
                objectName: "edit"
                visible: menu.viewModel.showEditOption
                icon.name: "EditProperties"
                text: "Colour and size"
                checked: menu.viewModel.isEditing
                onClicked: menu.viewModel.isEditing = !menu.viewModel.isEditing
            }
            IconButton { objectName: "editText"; visible: menu.viewModel.showEditTextOption; icon.name: "Edit"; text: "Edit text"; command: menu.viewModel.commandEditTextOfSelected }
            IconButton {
                objectName: "comment"
                visible: menu.viewModel.showCommentOption
                icon.name: "Comment"
                text: menu.viewModel.selectionHasNote ? "Read the note" : "Comment"
                checked: menu.viewModel.selectionHasNote
                command: menu.viewModel.commandCommentSelected
            }
            IconButton { objectName: "flatten"; visible: menu.viewModel.showFlattenOption; icon.name: "Flatten"; text: "Flatten"; command: menu.viewModel.commandFlattenSelected }
            MenuGap { visible: menu.viewModel.selectedElementCount > 0 }
            IconButton { objectName: "delete"; visible: menu.viewModel.selectedElementCount > 0; icon.name: "Delete"; text: "Delete"; ink: Theme.danger; command: menu.viewModel.commandDeleteSelected }
        }
    }

    Surface {
        anchors.horizontalCenter: parent.horizontalCenter
        visible: menu.viewModel.isEditing
        elevation: 2
        width: panels.width + 2 * Theme.inset
        height: panels.height + 2 * Theme.inset
        EditAnnotations { id: panels; x: Theme.inset; y: Theme.inset; viewModel: menu.viewModel.editAnnotationsVM }
    }

    component MenuGap: Item {
        width: 9
        height: Theme.control
        Separator { standing: true; anchors.centerIn: parent }
    }
}
