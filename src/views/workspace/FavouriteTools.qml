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
            interactive: contentHeight > height && !isDragging
            clip: !isDragging
            property bool isDragging: false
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
                id: toolButton
                required property int index
                required property Tool item
                readonly property bool isSized: strip.viewModel.hasThickness(item)
                readonly property real centre: y + height / 2 + drag.activeTranslation.y
                readonly property real below: centre - list.contentY - list.height - bin.y
                readonly property bool isOverBin: below > 0 && below < bin.height
                // Fingers and pens scroll the list. They drag a tool only after a long press on it.
                property bool isByPen: false
                property bool isLongPressed: false
                property real pressedAt: 0 // vertical position of the press, to detect that the pointer has moved
                // Whether the current press has become a drag. The button must not look pressed any more then, although its
                // `pressed` stays true.
                property bool wasDragged: false
                // Touches of the hand that holds the pen are canceled, and must not move a tool.
                readonly property bool isTouchCanceled: PointerWatch.isTouchCanceled
                width: 48
                height: isSized ? 60 : 48
                z: drag.active ? 1 : 0
                scale: isLongPressed || drag.active ? 1.1 : 1
                down: pressed && !wasDragged
                onPressed: begin()
                onReleased: isLongPressed = false
                onCanceled: isLongPressed = false

                function begin() {
                    isByPen = code.isPenNear(toolButton)
                    isLongPressed = false
                    pressedAt = pressY
                    wasDragged = false
                }
                function move(isOver: bool) {
                    wasDragged = true
                    if (!isOver)
                        return
                    isLongPressed = false
                    // Resets the properties here, because `drop` may remove this tool together with the bindings below,
                    // which would otherwise reset them.
                    bin.isDropTarget = false
                    list.isDragging = false
                    if (!isTouchCanceled)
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
                    ToolBadge {
                        anchors.horizontalCenter: parent.horizontalCenter
                        y: 6 - toolButton.topPadding
                        icon: Translation.toolIcon(toolButton.item.type)
                        value: strip.viewModel.hasColor(toolButton.item) ? toolButton.item.color.value : "transparent"
                    }
                    Label {
                        anchors { horizontalCenter: parent.horizontalCenter; bottom: parent.bottom }
                        anchors.bottomMargin: 2 - toolButton.bottomPadding
                        visible: toolButton.isSized
                        // `arg` rounds the single-precision number. Otherwise, 3.3 would be 3.299999952316284.
                        text: "%L1".arg(toolButton.item.thickness.value)
                        font.pixelSize: Theme.caption
                    }
                }
                // Not `onPressAndHold`, because a button with that handler does not emit `clicked` after a slow click.
                Timer {
                    interval: Application.styleHints.mousePressAndHoldInterval
                    running: toolButton.down
                    onTriggered: {
                        const distance = Math.abs(toolButton.pressY - toolButton.pressedAt)
                        toolButton.isLongPressed = distance < Application.styleHints.startDragDistance
                    }
                }
                PointHandler { id: finger; acceptedDevices: PointerDevice.TouchScreen }
                DragHandler {
                    id: drag
                    target: null
                    dragThreshold: toolButton.isLongPressed || !finger.active && !toolButton.isByPen ? -1 : 32767
                    xAxis.enabled: false
                    onActiveChanged: toolButton.move(!active)
                }
                Binding { target: bin; property: "isDropTarget"; value: toolButton.isOverBin; when: drag.active }
                Binding { target: list; property: "isDragging"; value: true; when: toolButton.isLongPressed || drag.active }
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
                property bool isDropTarget: false // a dragged tool is over this button
                objectName: "delete"
                icon.name: "Delete"
                ink: isDropTarget ? Theme.danger : Theme.text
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
