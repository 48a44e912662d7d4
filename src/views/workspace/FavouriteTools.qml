import QtQuick
import QtQuick.Templates as T
import Quillmark.Presentation
import Quillmark.Toolkit
import Quillmark.Views

// Strip with the favorite tools, each in its color. Dragging a tool moves it, or removes it if it is dropped on the
// bin.
Item {
    id: strip

    required property FavouriteToolsViewModel viewModel
    readonly property int padding: viewModel.isPadded ? Theme.rail + Theme.gap : 0
    readonly property real room: height - buttons.height - 2 * Theme.tight // height that is available for the tools

    implicitWidth: padding + Theme.rail
    implicitHeight: list.contentHeight + buttons.height + 2 * Theme.tight

    FavouriteToolsCode { id: code; viewModel: strip.viewModel }

    component StripButton: IconButton { width: 48; hintBeside: true; focusPolicy: Qt.TabFocus }

    Surface {
        x: strip.padding
        width: Theme.rail
        height: list.height + buttons.height + 2 * Theme.tight

        MouseArea { anchors.fill: parent; hoverEnabled: true } // keeps mouse events away from the page
        ListView {
            id: list
            objectName: "tools"
            x: Theme.tight
            y: Theme.tight
            width: 48
            height: Math.min(contentHeight, strip.room)
            interactive: contentHeight > height && !isCarrying
            clip: !isCarrying
            property bool isCarrying: false
            property int known: 0
            onCountChanged: Qt.callLater(showAdded) // qmllint disable
            T.ScrollBar.vertical: ScrollBar { interactive: false }

            function showAdded() {
                if (known > 0 && count > known)
                    positionViewAtEnd()
                known = count
            }
            boundsBehavior: Flickable.StopAtBounds
            model: strip.viewModel.tools
            z: 1 // shows a dragged tool above the buttons

            // qmllint disable unqualified
            delegate: IconButton {
                id: spot
                required property int index
                required property Tool item
                readonly property bool isSized: strip.viewModel.hasThickness(item)
                readonly property real centre: y + height / 2 + drag.activeTranslation.y
                readonly property real below: centre - list.contentY - list.height - bin.y
                readonly property bool isOverBin: below > 0 && below < bin.height
                // Fingers and pens scroll the list. They drag a tool only after a long press on it.
                property bool isByPen: false
                property bool isRested: false
                property real pressedAt: 0 // vertical position of the press; moving away from it is not a long press
                property bool wasDragged: false // the button is not notified when a drag ends its press
                // The touch came from the hand that holds the pen.
                readonly property bool isLost: PointerWatch.isTouchLost
                width: 48
                height: isSized ? 60 : 48
                z: drag.active ? 1 : 0
                scale: isRested || drag.active ? 1.1 : 1
                down: pressed && !wasDragged
                onPressed: begin()
                onReleased: isRested = false
                onCanceled: isRested = false

                function begin() {
                    isByPen = code.isPenNear(spot)
                    isRested = false
                    pressedAt = pressY
                    wasDragged = false
                }
                function move(isOver: bool) {
                    wasDragged = true
                    if (!isOver)
                        return
                    isRested = false
                    bin.isHit = false
                    list.isCarrying = false
                    if (!isLost)
                        code.drop(index, list.indexAt(24, centre), drag.activeTranslation.y, isOverBin)
                }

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
                        text: "%L1".arg(spot.item.thickness.value)
                        font.pixelSize: Theme.caption
                    }
                }
                Timer {
                    interval: Application.styleHints.mousePressAndHoldInterval
                    running: spot.down
                    onTriggered: spot.isRested = Math.abs(spot.pressY - spot.pressedAt) < Application.styleHints.startDragDistance
                }
                PointHandler { id: finger; acceptedDevices: PointerDevice.TouchScreen }
                DragHandler {
                    id: drag
                    target: null
                    dragThreshold: spot.isRested || !finger.active && !spot.isByPen ? -1 : 32767
                    xAxis.enabled: false
                    onActiveChanged: spot.move(!active)
                }
                Binding { target: bin; property: "isHit"; value: spot.isOverBin; when: drag.active }
                Binding { target: list; property: "isCarrying"; value: true; when: spot.isRested || drag.active }
            }
            // qmllint enable unqualified
        }
        Column {
            id: buttons
            x: Theme.tight
            y: list.y + list.height

            Item { visible: list.count > 0; width: 48; height: 13; Separator { x: 12; y: 6; width: 24 } }
            StripButton { objectName: "add"; icon.name: "Add"; text: "Add current tool"; command: strip.viewModel.commandAdd }
            StripButton {
                id: bin
                property bool isHit: false // a dragged tool is over this button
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
