import QtQuick
import Quillmark.Toolkit

// Base of screens that fill the window: a header with a Back button, the title and other buttons, and the content below
// it.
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
