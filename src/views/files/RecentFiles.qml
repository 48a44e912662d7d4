import QtQuick
import Quillmark.Presentation
import Quillmark.Toolkit
import Quillmark.Views

// The part of the explorer with the recent files, and the details of the one that was pressed.
Item {
    id: part

    required property HistoryViewModel viewModel
    readonly property bool isNarrow: width < 640 // then there is no room for details, and a press opens the file

    // Without any file, the first thing to press beside them gets the keys.
    function passKeysOn() {
        if (recent.areKeysLost)
            nextItemInFocusChain().forceActiveFocus(Qt.OtherFocusReason)
    }

    RecentItems {
        id: recent
        readonly property bool areKeysLost: activeFocus && count === 0 && part.viewModel.isActive
        objectName: "recent"
        focus: true
        anchors { left: parent.left; right: details.left; top: parent.top; bottom: clear.top; leftMargin: Theme.gap }
        files: part.viewModel.parts
        onAreKeysLostChanged: Qt.callLater(part.passKeysOn) // qmllint disable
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
        width: visible ? 300 : 0 // also while it is empty: nothing moves between the two clicks that open a file
        viewModel: part.viewModel.parts.selectedItem.value
    }
}
