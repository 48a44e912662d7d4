import QtQuick
import Quillmark.Toolkit

// Pages side by side, one of which is shown: a flick, the arrow keys or `currentIndex` lead to the next. It knows
// whether the hand has turned a page; who asks resets that.
ListView {
    id: view

    property bool isFlipTouchInitiated: false

    orientation: ListView.Horizontal
    snapMode: ListView.SnapOneItem
    highlightRangeMode: ListView.StrictlyEnforceRange
    highlightMoveDuration: Theme.slow
    boundsBehavior: Flickable.DragOverBounds
    keyNavigationEnabled: true
    activeFocusOnTab: true
    clip: true
    onDragStarted: isFlipTouchInitiated = true
}
