import QtQuick
import Quillmark.Toolkit

// One step of a value around the radial menu: its number on the disc, what it looks like on the ring.
Item {
    id: slice

    property int angle: 0
    property real span: 18
    property string label
    property bool showLabel: true
    property bool active: false
    readonly property alias hovered: area.containsMouse
    default property alias sample: place.data // stands in the middle of the ring, upright

    signal clicked()

    width: 324
    height: 324
    Accessible.role: Accessible.Button
    Accessible.name: label
    Accessible.onPressAction: clicked()

    RadialSector { visible: slice.hovered || slice.active; angle: slice.angle; span: slice.span }
    RadialSector { id: reach; visible: false; angle: slice.angle; span: slice.span; inner: 30 }
    MouseArea { id: area; anchors.fill: parent; hoverEnabled: true; containmentMask: reach; onClicked: slice.clicked() }
    Item {
        id: place
        readonly property real direction: (slice.angle - 90) * Math.PI / 180
        x: slice.width / 2 + 144 * Math.cos(direction)
        y: slice.height / 2 + 144 * Math.sin(direction)
    }
    Label {
        visible: slice.showLabel || slice.active
        x: Math.round(slice.width / 2 + 108 * Math.cos(place.direction) - width / 2)
        y: Math.round(slice.height / 2 + 108 * Math.sin(place.direction) - height / 2)
        text: slice.label
        color: Theme.discInk
        font { pixelSize: slice.active ? Theme.body : Theme.caption; weight: slice.active ? Font.Bold : Font.Normal }
    }
}
