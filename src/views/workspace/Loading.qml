import QtQuick
import Quillmark.Toolkit

// Names what goes on. What is done at once needs no sign.
Surface {
    id: loading

    property string text

    width: row.width + 2 * Theme.margin
    height: Theme.control
    radius: height / 2
    opacity: 0
    visible: opacity > 0

    SequentialAnimation {
        running: true
        PauseAnimation { duration: Theme.patience }
        NumberAnimation { target: loading; property: "opacity"; to: 1; duration: Theme.normal }
    }

    Row {
        id: row
        anchors.centerIn: parent
        spacing: Theme.gap
        LoadingAnimation { running: visible; size: Theme.iconSmall; anchors.verticalCenter: parent.verticalCenter } // also behind a form
        Label {
            width: Math.min(implicitWidth, Theme.sidePanel, loading.Window.width - 4 * Theme.rail) // between what lies at the sides
            text: loading.text
            elide: Text.ElideMiddle
            Accessible.role: Accessible.Notification // is read out when it appears
            anchors.verticalCenter: parent.verticalCenter
        }
    }
}
