import QtQuick
import Quillmark.Toolkit

// One of up to eight things on the white disc of the radial menu: a tool on its colour, a colour, or a plain icon.
Item {
    id: button

    property int angle: 0
    property string label
    property string tip        // the value of the tool: its thickness, its opacity
    property string icon
    property color tint: "transparent" // the colour of the tool
    property color ink: tint.a === 0 || 0.3 * tint.r + 0.59 * tint.g + 0.11 * tint.b > 0.6 ? Theme.discInk : Theme.ringInk
    property bool numeric: false       // its value can be typed
    property alias customValue: typed.text
    property bool active: false
    readonly property alias hovered: area.containsMouse
    readonly property bool swatch: icon === "" && !numeric // a colour to choose: nothing but the colour
    readonly property real spot: swatch ? 44 : 32

    signal clicked()

    width: 324
    height: 324
    Accessible.role: Accessible.Button
    Accessible.name: label
    Accessible.onPressAction: clicked()

    RadialSector { id: sector; visible: button.hovered; angle: button.angle; inner: 30; outer: 126; color: Theme.discHover }
    MouseArea { id: area; anchors.fill: parent; hoverEnabled: true; containmentMask: sector; onClicked: button.clicked() }

    Column {
        readonly property real direction: (button.angle - 90) * Math.PI / 180
        x: Math.round(button.width / 2 + (button.swatch ? 84 : 87) * Math.cos(direction) - width / 2)
        y: Math.round(button.height / 2 + (button.swatch ? 84 : 87) * Math.sin(direction) - (button.swatch ? height / 2 : 25))
        spacing: 1

        Item {
            x: Math.round((parent.width - width) / 2)
            width: button.spot
            height: button.spot

            Rectangle { anchors { fill: parent; margins: -3 } radius: width / 2; color: "transparent"; visible: button.active; border { width: 2; color: Theme.selection } }
            Rectangle { anchors.fill: parent; radius: width / 2; color: button.tint; border { width: button.tint.a > 0 ? 1 : 0; color: "#33000000" } }
            IconPresenter { anchors.centerIn: parent; name: button.icon; size: button.tint.a > 0 ? 20 : 24; color: button.ink }
            Rectangle {
                anchors.centerIn: parent
                visible: button.numeric
                width: 44
                height: 28
                radius: 6
                color: Theme.disc
                border { width: typed.activeFocus ? 2 : 1; color: typed.activeFocus ? Theme.selection : Theme.ringDivider }
                TextInput {
                    id: typed
                    anchors.fill: parent
                    color: Theme.discInk
                    font { family: Theme.family; pixelSize: Theme.body; weight: Font.Medium }
                    horizontalAlignment: Text.AlignHCenter
                    verticalAlignment: Text.AlignVCenter
                    selectByMouse: true
                    inputMethodHints: Qt.ImhFormattedNumbersOnly
                }
            }
            Rectangle {
                anchors { left: parent.right; leftMargin: -9; top: parent.top; topMargin: -5 }
                visible: button.tip !== ""
                width: Math.max(18, tip.implicitWidth + 8)
                height: 18
                radius: 9
                color: Theme.disc
                Label { id: tip; anchors.centerIn: parent; text: button.tip; color: Theme.discInk; font { pixelSize: 11; weight: Font.Medium } }
            }
        }
        Label {
            anchors.horizontalCenter: parent.horizontalCenter
            visible: text !== ""
            text: button.label
            color: Theme.discInk
            font { pixelSize: Theme.caption; weight: button.active ? Font.DemiBold : Font.Normal }
        }
    }
}
