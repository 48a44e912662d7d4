import QtQuick
import Quillmark.Toolkit

// Shows the name of a running operation. It appears after a delay, so quick operations are never shown.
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
        PauseAnimation { duration: Theme.loadingDelay }
        NumberAnimation { target: loading; property: "opacity"; to: 1; duration: Theme.normal }
    }

    Row {
        id: row
        anchors.centerIn: parent
        spacing: Theme.gap
        // By default, the animation stops while the item is disabled, for example because a dialog is open.
        LoadingAnimation { running: visible; size: Theme.iconSmall; anchors.verticalCenter: parent.verticalCenter }
        Label {
            // Leaves room for the controls at both sides of the window.
            width: Math.min(implicitWidth, Theme.sidePanel, loading.Window.width - 4 * Theme.rail)
            text: loading.text
            elide: Text.ElideMiddle
            Accessible.role: Accessible.Notification // screen readers read it when it appears
            anchors.verticalCenter: parent.verticalCenter
        }
    }
}
