import QtQuick
import Quillmark.Radial
import Quillmark.Toolkit

// Segment of the outer ring next to a button. Opens the options of that button, or related tools.
RadialPart {
    id: control

    required property int angle
    required property radialMenuTheme theme
    property string text // accessible name
    property bool leadsToTool: false // highlights the segment, because the menu page that it opens contains the current tool

    RadialSector {
        id: sector
        anchors.fill: parent
        visible: area.containsMouse || control.activeFocus || control.leadsToTool
        angle: control.angle
        span: 45
        inner: 126
        outer: 161
        touchMargin: 8
        color: control.theme.outerHover
    }
    RadialTouch { id: area; anchors.fill: parent; containmentMask: sector; onTapped: control.clicked() }
    IconStrokes {
        Accessible.role: Accessible.Button
        Accessible.name: control.text
        Accessible.focusable: true
        Accessible.focused: control.activeFocus
        Accessible.onPressAction: control.act()
        readonly property real direction: (control.angle - 90) * Math.PI / 180
        x: Math.round(control.width / 2 + 145 * Math.cos(direction) - width / 2)
        y: Math.round(control.height / 2 + 145 * Math.sin(direction) - height / 2)
        width: Theme.icon
        height: Theme.icon
        path: IconMap.strokes["Expand"]
        pathRotation: control.angle
        color: sector.visible ? "white" : control.theme.outerForeground
    }
}
