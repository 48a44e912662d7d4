import QtQuick

// Where a part of the radial menu is pressed. A finger that stays there is a hand that rests: no click follows.
MouseArea {
    property bool isByFinger: false
    hoverEnabled: true
    onPressed: press => isByFinger = press.source === Qt.MouseEventSynthesizedByQt
    onPressAndHold: press => press.accepted = isByFinger
}
