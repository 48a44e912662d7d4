import QtQuick
import Quillmark.Toolkit

// A row of pages, one of which is visible. The user changes the page by flicking or with the arrow keys.
ListView {
    property bool isFlipTouchInitiated: false // set when the user drags a page; the code that reads it must reset it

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
