import QtQuick
import Quillmark.Presentation
import Quillmark.Toolkit
import Quillmark.Views

// Part of the explorer with the recent files, and the details of the selected one.
Item {
    id: part

    required property HistoryViewModel viewModel
    readonly property bool isNarrow: width < 640 // hides the details; a click opens the file

    // If there are no files, moves the focus from the list to the next control.
    function moveFocusOn() {
        if (recent.isEmptyListFocused)
            nextItemInFocusChain().forceActiveFocus(Qt.OtherFocusReason)
    }

    RecentItems {
        id: recent
        readonly property bool isEmptyListFocused: activeFocus && count === 0 && part.viewModel.isActive
        objectName: "recent"
        focus: true
        anchors { left: parent.left; right: details.left; top: parent.top; bottom: clear.top; leftMargin: Theme.gap }
        files: part.viewModel.parts
        onIsEmptyListFocusedChanged: Qt.callLater(part.moveFocusOn) // qmllint disable
        onPressed: file => part.isNarrow ? chosen(file) : part.viewModel.parts.selectedItem.value = file
        onChosen: file => file.commandOpen.execute()
    }
    Label { anchors.centerIn: parent; visible: recent.count === 0; muted: true; text: "Files you open appear here" }
    ListItem {
        id: clear
        objectName: "clear"
        anchors { left: parent.left; bottom: parent.bottom; margins: Theme.gap }
        visible: recent.count > 0
        icon.name: "Delete"
        text: part.viewModel.option.label
        command: part.viewModel.option.command
    }
    ViewRegion {
        id: details
        objectName: "details"
        anchors { right: parent.right; top: parent.top; bottom: parent.bottom }
        visible: !part.isNarrow
        width: visible ? 300 : 0 // constant, so that nothing moves during a double click
        viewModel: part.viewModel.parts.selectedItem.value
    }
}
