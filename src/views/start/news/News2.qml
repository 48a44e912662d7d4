import QtQuick
import Quillmark.Toolkit
import Quillmark.Views

NewsSlide {
    title: "Your signature, always at hand"
    text: "Draw it once, then put it on any page."

    Rectangle {
        anchors.centerIn: parent
        width: 260
        height: 120
        radius: Theme.tight
        color: Theme.paper
        border { width: 1; color: Theme.line }
    }
    HandwrittenWord { anchors.centerIn: parent; anchors.verticalCenterOffset: -12 }
}
