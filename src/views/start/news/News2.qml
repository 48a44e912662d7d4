import QtQuick
import Quillmark.Toolkit
import Quillmark.Views

NewsSlide {
    title: "Sign once for all documents"
    text: "Draw your signature one time. From then on it is two taps away."

    Rectangle {
        anchors.centerIn: parent
        width: 260
        height: 120
        radius: Theme.tight
        color: Theme.paper
        border { width: 1; color: Theme.line }
    }
    InkWord { anchors.centerIn: parent; anchors.verticalCenterOffset: -12 }
}
