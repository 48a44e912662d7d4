import QtQuick
import Quillmark.Radial
import Quillmark.Toolkit

// The piece of the ring beside a tool: opens what belongs to it.
Item {
    id: control

    required property int angle
    required property radialMenuTheme theme
    property string text // its name, read aloud

    signal clicked()

    Accessible.role: Accessible.Button
    Accessible.name: text
    Accessible.onPressAction: clicked()

    RadialSector { id: sector; anchors.fill: parent; visible: area.containsMouse; angle: control.angle; span: 45; inner: 126; outer: 161; reach: 8; color: control.theme.outerHover }
    MouseArea { id: area; anchors.fill: parent; hoverEnabled: true; containmentMask: sector; onClicked: control.clicked() }
    Item {
        anchors.centerIn: parent
        rotation: control.angle
        IconPresenter { x: -12; y: -157; name: "Expand"; color: area.containsMouse ? "white" : control.theme.outerForeground }
    }
}
