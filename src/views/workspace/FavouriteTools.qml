import QtQuick
import Quillmark.Presentation
import Quillmark.Toolkit
import Quillmark.Views

// The tools that one reaches for most, each on its colour. They are dragged into order, or to the bin.
Item {
    id: strip

    required property FavouriteToolsViewModel viewModel
    readonly property int padding: viewModel.isPadded ? Theme.rail + Theme.gap : 0
    readonly property real room: height - buttons.height - 2 * Theme.tight // for the tools

    implicitWidth: padding + Theme.rail
    implicitHeight: list.contentHeight + buttons.height + 2 * Theme.tight

    FavouriteToolsCode { id: code; viewModel: strip.viewModel }

    component StripButton: IconButton { width: 48; hintBeside: true; focusPolicy: Qt.TabFocus }

    Surface {
        x: strip.padding
        width: Theme.rail
        height: list.height + buttons.height + 2 * Theme.tight

        ListView {
            id: list
            objectName: "tools"
            x: Theme.tight
            y: Theme.tight
            width: 48
            height: Math.min(contentHeight, strip.room)
            interactive: contentHeight > height
            boundsBehavior: Flickable.StopAtBounds
            model: strip.viewModel.tools
            z: 1 // what is dragged passes over the buttons

            // qmllint disable unqualified
            delegate: IconButton {
                id: spot
                required property int index
                required property Tool item
                readonly property bool isSized: strip.viewModel.hasThickness(item)
                readonly property real centre: y + height / 2 + drag.activeTranslation.y // where it is dragged to
                readonly property real below: centre - list.contentY - list.height - bin.y
                readonly property bool isOverBin: below > 0 && below < bin.height
                width: 48
                height: isSized ? 60 : 48
                z: drag.active ? 1 : 0
                hintBeside: true
                focusPolicy: Qt.TabFocus
                text: Translation.tool(item.type)
                checked: item === strip.viewModel.selectedTool
                command: strip.viewModel.commandSelect
                commandParameter: item
                transform: Translate { y: drag.active ? drag.activeTranslation.y : 0 }

                contentItem: Item {
                    ToolSpot {
                        anchors.horizontalCenter: parent.horizontalCenter
                        y: 6 - spot.topPadding
                        icon: Translation.toolIcon(spot.item.type)
                        value: strip.viewModel.hasColor(spot.item) ? spot.item.color.value : "transparent"
                    }
                    Label {
                        anchors { horizontalCenter: parent.horizontalCenter; bottom: parent.bottom; bottomMargin: 2 - spot.bottomPadding }
                        visible: spot.isSized
                        text: spot.item.thickness.value
                        font.pixelSize: Theme.caption
                    }
                }
                DragHandler {
                    id: drag
                    target: null
                    xAxis.enabled: false
                    onActiveChanged: active || code.drop(spot.index, list.indexAt(24, spot.centre), activeTranslation.y, spot.isOverBin)
                }
                Binding { target: bin; property: "isHit"; value: spot.isOverBin; when: drag.active }
            }
            // qmllint enable unqualified
        }
        Column {
            id: buttons
            x: Theme.tight
            y: list.y + list.height

            Item { width: 48; height: 13; Separator { x: 12; y: 6; width: 24 } }
            StripButton { objectName: "add"; icon.name: "Add"; text: "Add the current tool"; command: strip.viewModel.commandAdd }
            StripButton {
                id: bin
                property bool isHit: false // by a tool that is being dragged
                objectName: "delete"
                icon.name: "Delete"
                ink: isHit ? Theme.danger : Theme.text
                text: "Remove from favorites"
                enabled: strip.viewModel.selectedTool
                command: strip.viewModel.commandRemove
                commandParameter: strip.viewModel.selectedTool
            }
            StripButton {
                objectName: "swap"
                icon.name: "SwapSides"
                text: "Move to the other side"
                command: strip.viewModel.commandSwapSides
            }
        }
    }
}
