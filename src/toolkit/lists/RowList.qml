import QtQuick
import QtQuick.Templates as T
import Quillmark.Toolkit

// A list with rows of different heights and a selected row. The arrow keys move through the rows, and Enter picks one.
ListView {
    id: list

    property int selectedIndex: -1 // the list scrolls to this row, and the arrow keys begin there
    property var scrollKey: null   // a string or an object; lists with the same key share their scroll position
    property bool isWaiting: false // the first rows have not been loaded yet
    readonly property bool isFocusStuck: activeFocus && count === 0 && !isWaiting

    signal picked(int index)

    // If no row is selected, makes a visible row the current one, so that the arrow keys begin there.
    function startAtVisibleRow() {
        const isCurrentVisible = currentItem && currentItem.y < contentY + height && currentItem.y + currentItem.height > contentY
        const top = indexAt(0, contentY + spacing)
        if (selectedIndex < 0 && currentItem && !isCurrentVisible)
            currentIndex = itemAtIndex(top)?.y < contentY ? top + 1 : top
    }

    // If the list is empty, moves the focus to the next control in the same parent.
    function moveFocusOn() {
        if (!isFocusStuck || count > 0) // `isFocusStuck` may not have been updated yet
            return
        const next = parent.nextItemInFocusChain()
        if (parent.contains(parent.mapFromItem(next, 0, 0))) // false if no other control in this parent can have the focus
            next.forceActiveFocus(Qt.OtherFocusReason)
    }

    clip: true
    spacing: Theme.hair
    boundsBehavior: Flickable.StopAtBounds
    activeFocusOnTab: count > 0
    keyNavigationEnabled: true
    highlightFollowsCurrentItem: false // `FocusKeeper` scrolls to the current row when the keyboard is used
    T.ScrollBar.vertical: ScrollBar { }
    Keys.onReturnPressed: event => event.isAutoRepeat || currentIndex < 0 || picked(currentIndex)
    Keys.onEnterPressed: event => Keys.returnPressed(event)
    onActiveFocusChanged: if (activeFocus) startAtVisibleRow()
    onIsFocusStuckChanged: Qt.callLater(moveFocusOn) // qmllint disable
    onSelectedIndexChanged: {
        if (selectedIndex < 0)
            return
        currentIndex = selectedIndex
        positionViewAtIndex(selectedIndex, ListView.Contain)
    }

    ScrollPersistence { view: list; key: list.scrollKey }
}
