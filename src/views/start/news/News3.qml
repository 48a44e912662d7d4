import QtQuick
import Quillmark.Toolkit
import Quillmark.Views

NewsSlide {
    title: "Pages like paper"
    text: "View them side by side, or rearrange, rotate and delete them."

    Row {
        anchors.centerIn: parent
        spacing: Theme.margin
        Repeater {
            model: [-4, 0, 5]
            Rectangle {
                required property int modelData
                width: 84
                height: 119
                rotation: modelData
                color: Theme.paper
                border { width: 1; color: Theme.line }
                Column {
                    x: Theme.inset
                    y: Theme.inset
                    spacing: Theme.gap
                    Repeater {
                        model: [40, 60, 56, 60, 30]
                        Rectangle { required property int modelData; width: modelData; height: Theme.tight; color: Theme.selectedText }
                    }
                }
            }
        }
    }
}
