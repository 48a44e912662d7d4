import QtQuick
import Quillmark.Presentation
import Quillmark.Toolkit

// Color and opacity of the selected annotations.
Column {
    id: panel

    required property ColorSwatchVM viewModel

    // The arrow keys move through the colors. Releasing the key chooses the color.
    // qmllint disable unqualified
    Grid {
        id: grid
        columns: 6
        Repeater {
            id: swatches
            function neighbor(index: int, offset: int): Swatch {
                return index + offset >= 0 && index + offset < count ? itemAt(index + offset) as Swatch : null
            }
            model: ["#ff4f68", "#f8e71c", "#8fd136", "#3676f5", "#f278e6", "#000000",
                    "#fc5a5a", "#f8c11c", "#8fb536", "#36b5f5", "#ba78e6", "#6e6e6e",
                    "#ff8f70", "#f0963e", "#94ff5f", "#3496c7", "#7670c2", "#d0d0d0",
                    "#c14522", "#fda13b", "#16d59d", "#004b70", "#ff6fa6", "#e7e7e7",
                    "#822f2f", "#fd683b", "#78ffd7", "#204eff", "#ff3583", "#ffffff"]
            readonly property list<string> names: [
                "Coral", "Yellow", "Green", "Blue", "Pink", "Black",
                "Light red", "Golden yellow", "Olive green", "Sky blue", "Violet", "Dark gray",
                "Salmon", "Orange", "Light green", "Steel blue", "Lavender", "Gray",
                "Rust", "Light orange", "Mint", "Navy blue", "Rose", "Light gray",
                "Brown", "Orange red", "Aquamarine", "Royal blue", "Magenta", "White"]
            Swatch {
                required property string modelData
                required property int index

                KeyNavigation.left: swatches.neighbor(index, -1)
                KeyNavigation.right: swatches.neighbor(index, 1)
                KeyNavigation.up: swatches.neighbor(index, -grid.columns)
                KeyNavigation.down: swatches.neighbor(index, grid.columns)
                Keys.onReleased: event => {
                    if ([Qt.Key_Left, Qt.Key_Right, Qt.Key_Up, Qt.Key_Down].includes(event.key) && !event.isAutoRepeat)
                        panel.viewModel.pickColor(value)
                }
                objectName: modelData
                text: swatches.names[index]
                value: modelData
                checked: !panel.viewModel.isMultiColorSelection && Qt.colorEqual(panel.viewModel.selectedColor.value, modelData)
                onClicked: panel.viewModel.pickColor(value)
            }
        }
    }
    // qmllint enable unqualified
    Label { text: "Opacity"; muted: true; font.pixelSize: Theme.caption; topPadding: Theme.gap }
    ValueSlider {
        objectName: "opacity"
        name: "Opacity"
        from: 0
        to: 100
        unit: "%"
        fading: true
        tint: panel.viewModel.isMultiColorSelection ? Theme.paper : panel.viewModel.selectedColor.value
        value: panel.viewModel.selectedOpacity * 100
        hasSeveralValues: panel.viewModel.isMultiOpacitySelection
        onMoved: value => panel.viewModel.selectedOpacity = value / 100
        onChosen: value => panel.viewModel.pickOpacity(value / 100)
    }
}
