import QtQuick
import QtQuick.Templates as T
import Quillmark.Toolkit

// Rows of unequal height, one of which is the chosen one. The arrow keys lead through them, and Enter picks.
ListView {
    id: list

    property int selectedIndex: -1 // is brought into sight, and the arrows go on from there
    property var scrollKey: null   // a text or an object: shown again with the same one, the list stands where it was left
    property bool isWaiting: false // for its first rows
    readonly property bool areKeysLost: activeFocus && count === 0 && !isWaiting

    signal picked(int index)

    // Without a chosen row, the arrow keys begin where one looks.
    function beginInSight() {
        const isInSight = currentItem && currentItem.y < contentY + height && currentItem.y + currentItem.height > contentY
        const top = indexAt(0, contentY + spacing)
        if (selectedIndex < 0 && currentItem && !isInSight)
            currentIndex = itemAtIndex(top)?.y < contentY ? top + 1 : top
    }

    // Without any row, the first thing to press beside the list gets the keys.
    function passKeysOn() {
        if (!areKeysLost || count > 0) // it has told of new rows late
            return
        const next = parent.nextItemInFocusChain()
        if (parent.contains(parent.mapFromItem(next, 0, 0))) // while a command runs, its button takes no keys
            next.forceActiveFocus(Qt.OtherFocusReason)
    }

    clip: true
    spacing: Theme.hair
    boundsBehavior: Flickable.StopAtBounds
    activeFocusOnTab: count > 0
    keyNavigationEnabled: true
    highlightFollowsCurrentItem: false // but for the keys, see `FocusKeeper`
    T.ScrollBar.vertical: ScrollBar { }
    Keys.onReturnPressed: event => event.isAutoRepeat || currentIndex < 0 || picked(currentIndex)
    Keys.onEnterPressed: event => Keys.returnPressed(event)
    onActiveFocusChanged: if (activeFocus) beginInSight()
    onAreKeysLostChanged: Qt.callLater(passKeysOn) // qmllint disable
    onSelectedIndexChanged: {
        if (selectedIndex < 0)
            return
        currentIndex = selectedIndex
        positionViewAtIndex(selectedIndex, ListView.Contain)
    }

    ScrollPersistence { view: list; key: list.scrollKey }
}
