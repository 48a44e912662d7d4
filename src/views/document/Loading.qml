import QtQuick
import Quillmark.Toolkit

// A document on its way. What comes at once needs no sign.
Column {
    id: loading

    property string name

    spacing: Theme.margin
    opacity: 0

    SequentialAnimation {
        running: true
        PauseAnimation { duration: 333 }
        NumberAnimation { target: loading; property: "opacity"; to: 1; duration: Theme.normal }
    }

    LoadingAnimation { anchors.horizontalCenter: parent.horizontalCenter }
    Label { text: "Opening “%1”".arg(loading.name); muted: true }
}
