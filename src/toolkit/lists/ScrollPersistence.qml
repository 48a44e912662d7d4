import QtQuick
import Quillmark.Toolkit

// Gives a list that is shown again the place where the last one with the same key was left, as long as the program runs.
QtObject {
    id: keeper

    required property Flickable view
    property var key: null // a text or an object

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
        const offset = ScrollPlaces.offsets.get(key) ?? 0
        if (_isSettled || view.height <= 0 || view.contentHeight < offset + view.height)
            return
        view.contentY = offset
        _isSettled = true
    }
    function remember() {
        if (_isSettled)
            ScrollPlaces.offsets.set(key, view.contentY)
    }

    Component.onCompleted: {
        _isMade = true
        if (key !== null)
            Qt.callLater(settle) // qmllint disable
    }
}
