import QtQuick
import Quillmark.Toolkit

// Restores the scroll position of the last list with the same key. Positions are not kept when the program ends.
QtObject {
    id: keeper

    required property Flickable view
    property var key: null // a string or an object

    // For a ListView, the position is the top row, because the height of rows that do not exist yet is only estimated.
    readonly property ListView _rows: view as ListView
    property bool _isCompleted: false
    property bool _isSettled: false
    readonly property Connections _connections: Connections {
        target: keeper.view
        enabled: keeper._isCompleted && keeper.key !== null
        function onContentHeightChanged() { keeper.restore() } // the height is not known before the items are loaded
        function onMovementStarted() { keeper._isSettled = true }
        function onContentYChanged() { Qt.callLater(keeper.remember) } // qmllint disable
    }

    function restore() {
        if (!_isSettled && view.height > 0)
            _isSettled = !ScrollPlaces.places.has(key) || scrollToStored(ScrollPlaces.places.get(key))
    }
    // Scrolls to a stored position. Returns false if the list does not have enough items yet.
    function scrollToStored(place: var): bool {
        _rows?.positionViewAtIndex(place.row, ListView.Beginning)
        const target = place.offset + (_rows?.itemAtIndex(place.row)?.y ?? 0)
        view.contentY = target
        view.returnToBounds()
        return Math.abs(view.contentY - target) < 1
    }
    function remember() {
        if (!_isSettled)
            return
        const row = Math.max(0, _rows?.indexAt(0, view.contentY + _rows.spacing) ?? 0)
        ScrollPlaces.places.set(key, { row: row, offset: view.contentY - (_rows?.itemAtIndex(row)?.y ?? 0) })
    }

    Component.onCompleted: {
        _isCompleted = true
        if (key !== null)
            Qt.callLater(restore) // qmllint disable
    }
}
