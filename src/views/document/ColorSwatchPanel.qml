import QtQuick
import Quillmark.Presentation
import Quillmark.Toolkit

// The colour and the opacity of the selected annotations.
Column {
    id: panel

    required property ColorSwatchVM viewModel

    Grid {
        columns: 6
        Repeater {
            model: ["#ff4f68", "#f8e71c", "#8fd136", "#3676f5", "#f278e6", "#000000",
                    "#fc5a5a", "#f8c11c", "#8fb536", "#36b5f5", "#ba78e6", "#6e6e6e",
                    "#ff8f70", "#f0963e", "#94ff5f", "#3496c7", "#7670c2", "#d0d0d0",
                    "#c14522", "#fda13b", "#16d59d", "#004b70", "#ff6fa6", "#e7e7e7",
                    "#822f2f", "#fd683b", "#78ffd7", "#204eff", "#ff3583", "#ffffff"]
            Swatch {
                required property string modelData

                objectName: modelData
                text: modelData
                value: modelData
                checked: !panel.viewModel.isMultiColorSelection && Qt.colorEqual(panel.viewModel.selectedColor.value, modelData) // qmllint disable unqualified
                onClicked: panel.viewModel.pickColor(value) // qmllint disable unqualified
            }
        }
    }
    Label { text: "Opacity"; muted: true; font.pixelSize: Theme.caption; topPadding: Theme.gap }
    ValueSlider {
        objectName: "opacity"
        from: 0
        to: 100
        unit: "%"
        fading: true
        tint: panel.viewModel.isMultiColorSelection ? Theme.paper : panel.viewModel.selectedColor.value
        value: panel.viewModel.selectedOpacity * 100
        several: panel.viewModel.isMultiOpacitySelection
        onMoved: value => panel.viewModel.selectedOpacity = value / 100
        onChosen: value => panel.viewModel.pickOpacity(value / 100)
    }
}
