import QtQuick
import Quillmark.Toolkit

// A value that changes under the hand, large enough to read from the corner of the eye. Nothing on it can be touched.
Surface {
    id: readout

    property string text
    default property alias picture: place.data // what the value looks like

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
            text: readout.text
            font { pixelSize: Theme.headline; weight: Font.DemiBold }
        }
    }
}
