import QtQuick
import Quillmark.Radial
import Quillmark.Toolkit

// A value on the ring of the radial menu: its number on the disc, and a preview on the outer ring.
RadialPart {
    id: control

    required property RadialStep step
    required property radialMenuTheme theme
    property int page
    readonly property real direction: (step.angle - 90) * Math.PI / 180

    RadialSector {
        anchors.fill: parent
        visible: area.containsMouse || control.activeFocus || control.step.isActive
        opacity: control.step.isActive ? 1 : 0.5
        angle: control.step.angle
        span: 18
        inner: 126
        outer: 161
        color: control.theme.outerHover
    }
    RadialSector { id: touchArea; anchors.fill: parent; visible: false; angle: control.step.angle; span: 18; inner: 30; outer: 162 }
    RadialTouch { id: area; anchors.fill: parent; containmentMask: touchArea; onTapped: control.clicked() }

    Item {
        x: control.width / 2 + 144 * Math.cos(control.direction)
        y: control.height / 2 + 144 * Math.sin(control.direction)

        Rectangle {
            anchors.centerIn: parent
            visible: control.page !== RadialPage.TextSizeMenu
            width: control.page === RadialPage.StrokeMenu ? control.step.value : 18
            height: width
            radius: width / 2
            color: control.theme.outerForeground
            opacity: control.page === RadialPage.OpacityMenu ? control.step.value / 100 : 1
        }
        Label {
            anchors.centerIn: parent
            visible: control.page === RadialPage.TextSizeMenu
            text: "A"
            color: control.theme.outerForeground
            font.pixelSize: 8 + control.step.value / 4
        }
    }
    Label {
        Accessible.role: Accessible.Button
        Accessible.name: text
        Accessible.checkable: true
        Accessible.checked: control.step.isActive
        Accessible.focusable: true
        Accessible.focused: control.activeFocus
        Accessible.onPressAction: control.act()
        x: Math.round(control.width / 2 + 108 * Math.cos(control.direction) - width / 2)
        y: Math.round(control.height / 2 + 108 * Math.sin(control.direction) - height / 2)
        text: control.step.value
        color: control.theme.iconForeground
        font { pixelSize: control.step.isActive ? Theme.body : Theme.caption; weight: control.step.isActive ? Font.Bold : Font.Normal }
    }
}
