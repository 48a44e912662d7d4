import QtQuick
import Quillmark.Toolkit

// Background of the tour, with a document in the middle.
Rectangle {
    property alias innerContent: content.data

    color: Theme.desk
    radius: Theme.radiusPanel

    Rectangle {
        anchors { horizontalCenter: parent.horizontalCenter; top: parent.top; topMargin: Theme.wide }
        width: 380
        height: 538
        color: Theme.paper
        Column {
            x: 40
            y: 48
            spacing: 14
            Rectangle { width: 170; height: 14; color: "#c3caca" }
            Repeater {
                model: [300, 288, 296, 180]
                Rectangle { required property int modelData; width: modelData; height: 6; color: "#dfe4e4" }
            }
        }
    }
    Item { id: content; anchors.fill: parent }
}
