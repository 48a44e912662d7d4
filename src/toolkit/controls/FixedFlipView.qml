import QtQuick
import Quillmark.Toolkit

// A row of pages, one of which is visible. The user changes the page by flicking or with the arrow keys.
// `isFlipTouchInitiated` is set when the user drags a page. The code that reads it must reset it.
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
