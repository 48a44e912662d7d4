import QtQuick
import Quillmark.Presentation
import Quillmark.Toolkit
import Quillmark.Views

// Color of new pages: a swatch for each predefined color, and a text field for any other.
Column {
    id: field

    required property PaperColor paper

    spacing: Theme.gap

    Field {
        width: parent.width
        label: "Paper color: " + field.paper.option.name

        Grid {
            readonly property int lines: Math.ceil(spots.count * Theme.control / (parent.width + 2 * Theme.gap))
            x: -Theme.gap // a swatch is smaller than its touch area
            columns: Math.ceil(spots.count / Math.max(1, lines)) // rows of the same length

            Repeater {
                id: spots
                model: field.paper.option.names

                // qmllint disable unqualified
                delegate: Swatch {
                    required property int index
                    required property string modelData
                    text: modelData
                    value: field.paper.colors[index]
                    checked: field.paper.option.index === index
                    onClicked: field.paper.option.index = index
                }
                // qmllint enable unqualified
            }
        }
    }

    Field {
        width: parent.width
        visible: field.paper.isCustom
        label: "Hex color code"

        TextBox {
            objectName: "customColor"
            width: parent.width
            value: field.paper.customText
            onEdited: text => field.paper.customText = text
        }
    }
}
