import QtQuick
import Quillmark.Presentation
import Quillmark.Toolkit

// Replaces an empty list, and shows why it is empty.
Item {
    id: sign

    property int loadingState: LoadingState.Idle
    property bool isListEmpty: false
    property string emptyText

    property bool isLate: false // loading takes so long that an animation is shown

    visible: isListEmpty
    onLoadingStateChanged: isLate = false

    Timer { running: sign.loadingState === LoadingState.Loading; interval: Theme.patience; onTriggered: sign.isLate = true }
    LoadingAnimation {
        anchors { horizontalCenter: parent.horizontalCenter; top: parent.top; topMargin: Theme.wide }
        visible: sign.isLate
    }
    Label {
        anchors { left: parent.left; right: parent.right; top: parent.top; margins: Theme.gap; topMargin: Theme.margin }
        visible: sign.loadingState === LoadingState.LoadFailed || sign.loadingState === LoadingState.LoadSuccessful
        text: sign.loadingState === LoadingState.LoadFailed ? "The list could not be loaded." : sign.emptyText
        muted: true
        wrapMode: Text.Wrap
        Accessible.role: Accessible.Notification // screen readers read it when it appears
    }
}
