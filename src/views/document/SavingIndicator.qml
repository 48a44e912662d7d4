import QtQuick
import Quillmark.Presentation
import Quillmark.Toolkit

// Shows that a document is being saved, if that takes a while, and then briefly the result.
Surface {
    id: indicator

    required property int savingState
    readonly property bool isSaving: savingState === LoadingState.Loading

    width: row.width + 2 * Theme.margin
    height: Theme.control
    radius: height / 2
    opacity: 0
    visible: opacity > 0
    onIsSavingChanged: isSaving ? appearing.restart() : leaving.restart()

    SequentialAnimation {
        id: appearing
        PauseAnimation { duration: 333 }
        NumberAnimation { target: indicator; property: "opacity"; to: 1; duration: Theme.quick }
    }
    SequentialAnimation {
        id: leaving
        ScriptAction { script: appearing.stop() }
        PauseAnimation { duration: indicator.visible ? 1000 : 0 }
        NumberAnimation { target: indicator; property: "opacity"; to: 0; duration: Theme.normal }
    }

    Row {
        id: row
        anchors.centerIn: parent
        spacing: Theme.gap
        LoadingAnimation { visible: indicator.isSaving; size: Theme.iconSmall; anchors.verticalCenter: parent.verticalCenter }
        IconPresenter {
            visible: !indicator.isSaving
            name: indicator.savingState === LoadingState.LoadFailed ? "Error" : "Done"
            size: Theme.iconSmall
            color: indicator.savingState === LoadingState.LoadFailed ? Theme.danger : Theme.accent
            anchors.verticalCenter: parent.verticalCenter
        }
        Label {
            text: indicator.isSaving ? "Saving" : indicator.savingState === LoadingState.LoadFailed ? "Not saved" : "Saved"
            Accessible.role: Accessible.Notification // screen readers read it when it appears
            anchors.verticalCenter: parent.verticalCenter
        }
    }
}
