import QtQuick
import Quillmark.Toolkit

// A tool on its colour, as it stands in the favourites, in the history and on the radial menu.
Rectangle {
    id: spot

    property string icon
    property color value // transparent: a tool without a colour
    property color ink: Theme.text // its icon's, then
    property real iconSize: 22
    readonly property bool bright: 0.3 * value.r + 0.59 * value.g + 0.11 * value.b > 0.5

    implicitWidth: 36
    implicitHeight: 36
    radius: width / 2
    color: value
    border { width: value.a > 0 ? 1 : 0; color: Theme.dark ? "#55ffffff" : "#22000000" }

    IconPresenter {
        anchors.centerIn: parent
        name: spot.icon
        size: spot.value.a > 0 ? spot.iconSize : Theme.icon
        color: spot.value.a === 0 ? spot.ink : spot.bright ? Theme.discInk : Theme.ringInk
    }
}
