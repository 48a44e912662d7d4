import QtQuick
import Quillmark.Presentation
import Quillmark.Toolkit

// Stands where a list has nothing to show, and tells why.
Item {
    id: sign

    property int loadingState: LoadingState.Idle
    property bool isListEmpty: false // as its model says, too: a list counts its rows late, and what appears here is read out
    property string emptyText

    property bool isLate: false // loading takes so long that it needs a sign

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
        Accessible.role: Accessible.Notification // is read out when it appears
    }
}
