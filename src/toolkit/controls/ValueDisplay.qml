import QtQuick
import Quillmark.Toolkit

// A large display for a value that the user is changing. Does not react to input.
Surface {
    id: display

    property string text
    default property alias picture: place.data // preview of the value

    implicitWidth: row.width + 2 * Theme.wide
    implicitHeight: 64
    radius: height / 2
    elevation: 2

    Row {
        id: row
        anchors.centerIn: parent
        spacing: Theme.margin
        Item { id: place; anchors.verticalCenter: parent.verticalCenter; width: childrenRect.width; height: childrenRect.height }
        Label {
            anchors.verticalCenter: parent.verticalCenter
            text: display.text
            font { pixelSize: Theme.headline; weight: Font.DemiBold }
        }
    }
}
