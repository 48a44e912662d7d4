import QtQuick
import Quillmark.Toolkit

// Slide about a new feature: an illustration and a short text.
Column {
    id: slide

    property string title
    property string text
    default property alias picture: stage.data

    spacing: Theme.gap

    Rectangle { id: stage; width: parent.width; height: 190; radius: Theme.radius; color: Theme.sunken; clip: true }
    Label { width: parent.width; topPadding: Theme.gap; text: slide.title; font { pixelSize: Theme.title; weight: Font.DemiBold } }
    Paragraph { width: parent.width; text: slide.text }
}
