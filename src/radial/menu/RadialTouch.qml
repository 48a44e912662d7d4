import QtQuick

// Receives presses for a part of the radial menu. Ignores long touches, because these are a resting palm.
MouseArea {
    id: touch

    property bool isByFinger: false
    property bool isResting: false

    signal tapped() // by a mouse or pen click of any duration, or a short touch

    hoverEnabled: true
    onPressed: press => {
        isByFinger = press.source === Qt.MouseEventSynthesizedByQt
        isResting = false
    }
    onReleased: end => { // `clicked` is not emitted for a touch while a pen hovers elsewhere
        if (isByFinger && !containsMouse && !isResting && contains(Qt.point(end.x, end.y)))
            tapped()
    }
    onClicked: isResting || tapped()

    Timer { // `pressAndHold` is not emitted while a pen hovers elsewhere
        interval: touch.pressAndHoldInterval
        running: touch.pressed && touch.isByFinger
        onTriggered: touch.isResting = true
    }
}
