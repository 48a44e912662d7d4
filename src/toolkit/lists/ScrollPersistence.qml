import QtQuick
import Quillmark.Toolkit

// Gives a list that is shown again the place where the last one with the same key was left, as long as the program runs.
QtObject {
    id: keeper

    required property Flickable view
    property var key: null // a text or an object

    // Its place is the row at the top: the height of rows that it has not made yet is a guess.
    readonly property ListView _rows: view as ListView
    property bool _isMade: false
    property bool _isSettled: false
    readonly property Connections _connections: Connections {
        target: keeper.view
        enabled: keeper._isMade && keeper.key !== null
        function onContentHeightChanged() { keeper.settle() } // a list has its height only once it has its items
        function onMovementStarted() { keeper._isSettled = true }
        function onContentYChanged() { Qt.callLater(keeper.remember) } // qmllint disable
    }

    function settle() {
        if (!_isSettled && view.height > 0)
            _isSettled = !ScrollPlaces.places.has(key) || reach(ScrollPlaces.places.get(key))
    }
    // False while the items that were there are still missing.
    function reach(place: var): bool {
        _rows?.positionViewAtIndex(place.row, ListView.Beginning)
        const wanted = place.offset + (_rows?.itemAtIndex(place.row)?.y ?? 0)
        view.contentY = wanted
        view.returnToBounds()
        return Math.abs(view.contentY - wanted) < 1
    }
    function remember() {
        if (!_isSettled)
            return
        const row = Math.max(0, _rows?.indexAt(0, view.contentY + _rows.spacing) ?? 0)
        ScrollPlaces.places.set(key, { row: row, offset: view.contentY - (_rows?.itemAtIndex(row)?.y ?? 0) })
    }

    Component.onCompleted: {
        _isMade = true
        if (key !== null)
            Qt.callLater(settle) // qmllint disable
    }
}
