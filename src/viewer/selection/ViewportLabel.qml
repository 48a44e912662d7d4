import QtQuick
import QtQuick.Templates as T
import Quillmark.Toolkit
import Quillmark.Viewer

// A faint frame round the region, and in its corner what it is called and how large things are in it.
ViewportVisual {
    id: region

    required property string name
    required property string ratio
    property real pixel: 1 // the size of a view pixel

    Rectangle {
        anchors.fill: parent
        color: "transparent"
        border { width: region.pixel; color: Theme.selection }
        opacity: 0.5
    }

    T.AbstractButton {
        id: label
        scale: region.pixel
        transformOrigin: Item.TopLeft
        padding: Theme.gap
        implicitWidth: implicitContentWidth + 2 * padding
        implicitHeight: Math.max(implicitContentHeight + 2 * padding, Theme.control)
        Accessible.name: region.name
        onClicked: region.choose()
        contentItem: Column {
            Text { text: region.name; color: Theme.paper; font { family: Theme.family; pixelSize: Theme.caption; weight: Font.DemiBold } }
            Text { text: region.ratio; color: Theme.paper; font { family: Theme.family; pixelSize: Theme.caption } }
        }
        background: Rectangle { color: Theme.selection; opacity: 0.8 }
    }
}
