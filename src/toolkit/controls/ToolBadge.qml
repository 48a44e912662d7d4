import QtQuick
import Quillmark.Toolkit

// The icon of a tool on a disc in its color, for the favorites, the history and the radial menu.
Rectangle {
    id: badge

    property string icon
    property color value // transparent for a tool without a color
    property color ink: Theme.text // color of the icon if `value` is transparent
    property real iconSize: 22
    readonly property bool bright: 0.3 * value.r + 0.59 * value.g + 0.11 * value.b > 0.5

    implicitWidth: 36
    implicitHeight: 36
    radius: width / 2
    color: value
    border { width: value.a > 0 ? 1 : 0; color: Theme.dark ? "#55ffffff" : "#22000000" }

    IconPresenter {
        anchors.centerIn: parent
        name: badge.icon
        size: badge.value.a > 0 ? badge.iconSize : Theme.icon
        color: badge.value.a === 0 ? badge.ink : badge.bright ? Theme.discInk : Theme.ringInk
    }
}
