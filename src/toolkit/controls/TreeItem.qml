import QtQuick
import Quillmark.Toolkit

// A row of a tree view. It is indented by its level, and has an arrow button that expands or collapses it.
ListItem {
    id: control

    property int level: 0
    property bool branch: false // has children
    property bool open: false

    signal openToggled()

    leftPadding: Theme.control - Theme.tight + level * Theme.margin
    Keys.onRightPressed: event => branch && !open ? openToggled() : event.accepted = false
    Keys.onLeftPressed: event => branch && open ? openToggled() : event.accepted = false

    IconButton {
        parent: control
        x: control.level * Theme.margin - Theme.tight
        anchors.verticalCenter: parent.verticalCenter
        visible: control.branch
        focusPolicy: Qt.NoFocus // not needed with the keyboard, because the arrow keys also expand and collapse the row
        icon.name: control.open ? "ArrowDown" : "ArrowRight"
        iconSize: Theme.iconSmall - 4
        text: control.open ? "Collapse" : "Expand"
        ink: control.checked ? Theme.accentSoftInk : Theme.textMuted
        onClicked: control.openToggled()
    }
}
