import QtQuick
import Quillmark.Presentation
import Quillmark.Toolkit

// Replaces an empty list, and shows why it is empty.
Item {
    id: message

    property int loadingState: LoadingState.Idle
    // The condition must check the `count` of the model, too. A ListView updates its own `count` late, and screen
    // readers read this message as soon as it appears.
    property bool isListEmpty: false
    property string emptyText

    property bool isLate: false // loading takes so long that an animation is shown

    visible: isListEmpty
    onLoadingStateChanged: isLate = false

    Timer { running: message.loadingState === LoadingState.Loading; interval: Theme.loadingDelay; onTriggered: message.isLate = true }
    LoadingAnimation {
        anchors { horizontalCenter: parent.horizontalCenter; top: parent.top; topMargin: Theme.wide }
        visible: message.isLate
    }
    Label {
        anchors { left: parent.left; right: parent.right; top: parent.top; margins: Theme.gap; topMargin: Theme.margin }
        visible: message.loadingState === LoadingState.LoadFailed || message.loadingState === LoadingState.LoadSuccessful
        text: message.loadingState === LoadingState.LoadFailed ? "The list could not be loaded." : message.emptyText
        muted: true
        wrapMode: Text.Wrap
        Accessible.role: Accessible.Notification // screen readers read it when it appears
    }
}
