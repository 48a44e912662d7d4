import QtQuick
import Quillmark.Presentation
import Quillmark.Toolkit

// Buttons to zoom in and out. The button between them shows the zoom level, and opens a menu with common levels.
Surface {
    id: controls

    required property WorkspaceViewModel viewModel
    readonly property bool isUsed: presets.visible

    width: Theme.rail
    height: column.height + 2 * Theme.tight

    // qmllint disable unqualified
    component Step: IconButton { width: 48; hintBeside: true; focusPolicy: Qt.TabFocus; autoRepeat: true }
    component Preset: ListItem { width: 176; onClicked: presets.close() }
    // qmllint enable unqualified

    MouseArea { anchors.fill: parent; hoverEnabled: true } // keeps mouse events away from the page
    Column {
        id: column
        x: Theme.tight
        y: Theme.tight

        Step { objectName: "zoomIn"; icon.name: "Add"; text: "Zoom in"; command: controls.viewModel.commandZoomIn }
        IconButton {
            objectName: "zoomLevel"
            width: 48
            focusPolicy: Qt.TabFocus
            text: "Zoom"
            hintBeside: true
            onClicked: presets.open()
            contentItem: Label {
                horizontalAlignment: Text.AlignHCenter
                text: controls.viewModel.zoomLevelLabel
                font.pixelSize: Theme.caption
            }

            Flyout {
                id: presets
                x: -width - Theme.inset
                y: (parent.height - height) / 2

                Column {
                    Preset { text: "Fit to page"; icon.name: "FitPage"; command: controls.viewModel.commandZoomToPage }
                    Preset { text: "Fit to width"; icon.name: "FitWidth"; command: controls.viewModel.commandZoomToWidth }
                    Preset { text: "Fit to height"; icon.name: "FitHeight"; command: controls.viewModel.commandZoomToHeight }
                    Preset { text: "50 %"; icon.name: "KeepZoom"; command: controls.viewModel.commandSetZoom; commandParameter: 50 }
                }
            }
        }
        Step { objectName: "zoomOut"; icon.name: "Remove"; text: "Zoom out"; command: controls.viewModel.commandZoomOut }
    }
}
