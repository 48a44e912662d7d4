import QtQuick
import Quillmark.Presentation
import Quillmark.Toolkit

// Replaces an empty list, and shows why it is empty.
Item {
    id: message

    property int loadingState: LoadingState.Idle
    // For a ListView, the condition must also check the `count` of its model. A ListView updates its own `count` late,
    // so that screen readers would read this message although the list is about to be filled.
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
