import QtQuick
import Quillmark.Presentation
import Quillmark.Views

// Panels for the properties that all selected annotations have in common.
Column {
    id: editor

    required property EditAnnotsVM viewModel

    Repeater {
        model: editor.viewModel.editablePropertyVMs

        Loader {
            id: panel
            required property AnnotationPanel item

            sourceComponent: item as ColorSwatchVM ? swatches : sizes // qmllint disable unqualified

            Component {
                id: swatches
                ColorSwatchPanel { viewModel: panel.item as ColorSwatchVM } // qmllint disable unqualified
            }
            Component {
                id: sizes
                SizePanel { viewModel: panel.item as SizeVM } // qmllint disable unqualified
            }
        }
    }
}
