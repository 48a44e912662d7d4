import QtQuick
import Quillmark.Toolkit

// The piece of the dark ring beside a tool: opens what belongs to it.
Item {
    id: button

    property int angle: 0
    property string text // its name, read aloud
    readonly property alias hovered: area.containsMouse

    signal clicked()

    width: 324
    height: 324
    Accessible.role: Accessible.Button
    Accessible.name: text
    Accessible.onPressAction: clicked()

    RadialSector { id: sector; visible: button.hovered; angle: button.angle }
    MouseArea { id: area; anchors.fill: parent; hoverEnabled: true; containmentMask: sector; onClicked: button.clicked() }
    Item { anchors.centerIn: parent; rotation: button.angle; IconPresenter { x: -12; y: -157; size: 24; name: "Expand"; color: Theme.ringInk } }
}
