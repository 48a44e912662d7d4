import QtQuick

// Where a part of the radial menu is pressed. A finger that stays there is a hand that rests.
MouseArea {
    id: touch

    property bool isByFinger: false
    property bool isResting: false

    signal tapped() // by a mouse or a pen, however slow, or by a finger

    hoverEnabled: true
    onPressed: press => {
        isByFinger = press.source === Qt.MouseEventSynthesizedByQt
        isResting = false
    }
    onReleased: end => { // a finger does not click when a pen points elsewhere meanwhile
        if (isByFinger && !containsMouse && !isResting && contains(Qt.point(end.x, end.y)))
            tapped()
    }
    onClicked: isResting || tapped()

    Timer { // `pressAndHold` does not come when a pen points elsewhere meanwhile
        interval: touch.pressAndHoldInterval
        running: touch.pressed && touch.isByFinger
        onTriggered: touch.isResting = true
    }
}
