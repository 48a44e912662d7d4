import QtQuick
import Quillmark.Presentation
import Quillmark.Toolkit

// Thickness or font size of the selected annotations.
Column {
    id: panel

    required property SizeVM viewModel

    Label { text: panel.viewModel.title; muted: true; font.pixelSize: Theme.caption; topPadding: Theme.gap }
    ValueSlider {
        objectName: panel.viewModel.title
        name: panel.viewModel.title
        from: panel.viewModel.minSize
        to: panel.viewModel.maxSize
        value: panel.viewModel.size
        hasSeveralValues: panel.viewModel.isMultiSizeSelection
        onMoved: value => panel.viewModel.size = value
        onChosen: value => panel.viewModel.pickSize(value)
    }
}
