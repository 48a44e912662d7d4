import QtQuick
import QtQuick.Templates as T
import Quillmark.Toolkit

// A list of items, or a grid if `itemWidth` is set. Selecting and dragging items changes the collections
// `selectedItems` and `items` directly.
//
//     ItemList {
//         id: list
//         items: panel.viewModel.pages
//         selectedItems: panel.viewModel.selectedPages
//         delegate: ListItem {
//             required property int index
//             required property IThumbVM item
//             width: list.cellWidth
//             checked: list.isSelected(item)
//             onClicked: list.press(index)
//         }
//     }
FocusScope {
    id: control

    property alias items: selection.items
    property alias selectedItems: selection.selectedItems
    property alias isMultiple: selection.isMultiple
    property alias isNeverEmpty: selection.isNeverEmpty
    property alias delegate: cells.delegate
    property real itemWidth: 0
    property real itemHeight: Theme.control
    property bool canReorder: false    // by dragging; a finger needs a long press, because otherwise it scrolls
    property Component dragImage: null   // shown at the pointer while items are dragged
    property var scrollKey: null       // lists with the same key share their scroll position
    property real padding: 0           // distance of an item from the edge of the view after scrolling to it
    property real covered: 0           // height of an overlay at the bottom; the last row can be scrolled above it

    readonly property ListSelection selection: selection
    readonly property ListReorder reorder: reorder
    readonly property alias view: grid
    readonly property real cellWidth: grid.cellWidth
    readonly property bool isLongPressed: longPress.isOver // after a long press with a finger, so that the release is not a click
    readonly property int columns: Math.max(1, Math.floor(width / grid.cellWidth))

    signal longPressed(int index) // a long press without dragging the item, or the menu key
    signal reordering() // the user's drag is about to change the order of `items`
    signal reordered()

    activeFocusOnTab: cells.count > 0

    // `isSelected` and `isItemDragged` read `count`, so that QML evaluates them again when the result may have changed.
    function isSelected(item: var): bool { return selection.count > 0 && selection.contains(item) }
    function isItemDragged(index: int): bool { return reorder.count > 0 && reorder.isDragged(index) }
    function press(index: int) { if (!isLongPressed) selection.press(index) }

    // Returns the scroll position at which this item's row is at the top.
    function scrollPositionOf(index: int): real {
        return Math.max(0, Math.min(Math.floor(index / columns) * itemHeight, grid.contentHeight - height))
    }
    function scrollTo(index: int) {
        glide.to = scrollPositionOf(index)
        glide.restart()
    }
    // Makes the arrow keys begin at this item.
    function beginAt(index: int) { cells.beginAt(index) }
    // Scrolls just far enough to show the item.
    function showItem(index: int) {
        const top = Math.floor(index / columns) * itemHeight
        const lowest = Math.max(0, grid.contentHeight - height)
        glide.stop()
        grid.contentY = Math.min(lowest, Math.max(0, top + itemHeight + padding + covered - height, Math.min(grid.contentY, top - padding)))
    }

    // Keeps the first visible row at the top if the size of the items or the number of columns changes.
    QtObject {
        id: top
        readonly property size layout: Qt.size(control.columns, control.itemHeight)
        property size known
        property int index: 0
        onLayoutChanged: Qt.callLater(keep) // qmllint disable

        function updateIndex() {
            if (known === layout)
                index = Math.round(grid.contentY / control.itemHeight) * control.columns
        }
        function keep() {
            if (known.width > 0)
                grid.contentY = control.scrollPositionOf(index)
            known = layout
        }
    }

    ListSelection { id: selection }
    ListReorder {
        id: reorder
        items: control.items
        selectedItems: control.selectedItems
        itemWidth: grid.cellWidth
        itemHeight: control.itemHeight
        columns: control.columns
        onAboutToMove: control.reordering()
        onMoved: control.reordered()
    }

    Flickable {
        id: grid
        objectName: "grid"
        readonly property real cellWidth: control.itemWidth > 0 ? control.itemWidth : Math.max(1, control.width)
        readonly property alias count: cells.count

        function itemAtIndex(index: int): Item { return cells.itemAtIndex(index) }

        anchors.horizontalCenter: parent.horizontalCenter
        width: control.columns * cellWidth
        height: parent.height
        contentHeight: Math.ceil(cells.count / control.columns) * control.itemHeight + control.covered
        clip: true
        interactive: reorder.count === 0 && !mouse.active && !control.isLongPressed
        boundsBehavior: Flickable.StopAtBounds
        T.ScrollBar.vertical: bar
        onContentYChanged: top.updateIndex()

        ItemGrid {
            id: cells
            width: grid.width
            height: grid.contentHeight
            focus: true
            items: control.items
            itemWidth: grid.cellWidth
            itemHeight: control.itemHeight
            columns: control.columns
            offset: grid.contentY
            visibleHeight: grid.height
            onMovedTo: index => control.showItem(index)
            onMenuRequested: index => control.longPressed(index)
        }
        NumberAnimation on contentY { id: glide; running: false; duration: Theme.slow; easing.type: Theme.easingIn }

        Rectangle {
            parent: grid.contentItem
            visible: reorder.count > 0
            x: reorder.gap.x
            y: reorder.gap.y
            z: 2
            width: reorder.gap.width
            height: reorder.gap.height
            radius: Theme.hair
            color: Theme.accent
        }
    }
    ScrollBar { id: bar; anchors { right: parent.right; top: parent.top; bottom: parent.bottom } }
    ScrollPersistence { view: grid; key: control.scrollKey }

    // Prevents flicking with a mouse that can drag items.
    PointHandler {
        id: mouse
        enabled: control.canReorder
        acceptedDevices: PointerDevice.Mouse | PointerDevice.Stylus | PointerDevice.TouchPad
    }
    DragHandler {
        enabled: control.canReorder
        target: null
        acceptedDevices: mouse.acceptedDevices
        grabPermissions: PointerHandler.CanTakeOverFromAnything
        onActiveChanged: active ? reorder.beginDrag(grid.contentItem.mapFromItem(control, centroid.pressPosition)) : reorder.drop()
        onCentroidChanged: if (active) dragCursor.position = centroid.position
    }
    Shortcut { sequence: "Escape"; enabled: reorder.count > 0; onActivated: reorder.cancel() }

    Item { // above the items, because these would take a touch before the handlers of their parents see it
        anchors.fill: parent
        z: 1

        PointHandler {
            id: finger
            property point place
            property real distance: 0 // distance from the press
            readonly property bool isResting: active && distance < Application.styleHints.startDragDistance
            acceptedDevices: PointerDevice.TouchScreen
            onPointChanged: {
                if (point.id === -1)
                    return
                place = point.position
                distance = Math.hypot(place.x - point.pressPosition.x, place.y - point.pressPosition.y)
                if (reorder.count > 0)
                    dragCursor.position = place
            }
            onActiveChanged: active || longPress.end()
        }
    }
    Timer {
        id: longPress
        property bool isOver: false
        property int index: -1
        readonly property bool isLost: PointerWatch.isTouchCanceled // the touch was canceled, because it came from the palm

        // Handles a long press: begins to drag the item. If the finger is released without moving, `longPressed` is emitted.
        function begin() {
            const place = grid.contentItem.mapFromItem(control, finger.place)
            index = Math.floor(place.y / control.itemHeight) * control.columns + Math.floor(place.x / grid.cellWidth)
            isOver = grid.itemAtIndex(index) !== null
            if (!isOver || !control.canReorder)
                return
            dragCursor.position = finger.place
            reorder.beginDrag(place)
        }
        function end() {
            if (!isOver)
                return
            if (isLost) {
                reorder.cancel()
            } else if (finger.distance < Application.styleHints.startDragDistance) {
                reorder.cancel()
                control.longPressed(index)
            } else {
                reorder.drop()
            }
            // Delayed, because the item may still receive the release of this touch, which must not count as a click.
            Qt.callLater(forget) // qmllint disable
        }
        function forget() { isOver = false }

        interval: Application.styleHints.mousePressAndHoldInterval
        running: finger.isResting && !isOver
        onTriggered: begin()
    }

    // Shows the dragged items at the pointer. Near the upper or lower edge, the list scrolls.
    Item {
        id: dragCursor
        property point position
        readonly property real pull: Math.min(0, position.y - Theme.control) + Math.max(0, position.y - control.height + Theme.control)
        onPositionChanged: updateDrag()

        function updateDrag() { reorder.dragTo(grid.contentItem.mapFromItem(control, position)) }

        visible: reorder.count > 0
        x: position.x
        y: position.y
        z: 3

        Loader {
            active: reorder.count > 0
            anchors.centerIn: parent
            // qmllint disable unqualified
            sourceComponent: DragPreview { count: reorder.count; picture: control.dragImage; scale: 0.6; opacity: 0.9 }
            // qmllint enable unqualified
        }
        FrameAnimation {
            running: reorder.count > 0 && dragCursor.pull !== 0
            onTriggered: {
                grid.contentY = Math.max(0, Math.min(grid.contentY + 20 * dragCursor.pull * frameTime, grid.contentHeight - grid.height))
                dragCursor.updateDrag()
            }
        }
    }
}
