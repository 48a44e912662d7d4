import QtQuick
import Quillmark.Toolkit

// A screen that takes the whole window: at the top the way back, its name and what concerns all of it, below the content.
Rectangle {
    id: screen

    property string title
    default property alias body: content.data
    property alias actions: row.data
    readonly property alias actionRow: row

    signal back()

    color: Theme.panel
    Keys.onEscapePressed: back()

    IconButton { id: backButton; x: Theme.gap; y: Theme.gap; icon.name: "Back"; text: "Back"; onClicked: screen.back() }
    Label {
        anchors { left: backButton.right; leftMargin: Theme.gap; right: row.left; verticalCenter: backButton.verticalCenter }
        text: screen.title
        font { pixelSize: Theme.headline; weight: Font.DemiBold }
        Accessible.role: Accessible.Heading
    }
    Row { id: row; anchors { right: parent.right; rightMargin: Theme.gap; verticalCenter: backButton.verticalCenter } spacing: Theme.gap }
    Item { id: content; anchors { fill: parent; topMargin: Theme.control + 2 * Theme.gap } }
}
