import QtQuick
import Quillmark.Toolkit

// Radial menu in the tour. While it is enabled, the tools are visible around it.
Item {
    id: menu

    readonly property list<string> tools: ["ToolPen", "ToolTextHighlight", "ToolTextInsert", "ToolArrow", "ToolNote", "ToolSignature",
                                           "ToolEraser", "ToolPan"]

    // Size factor. `scale` would give the menu a jagged edge.
    property real unit: 1

    width: 2 * Math.round(126 * unit)
    height: width
    states: [
        State { name: "Closed"; when: !menu.enabled },
        State { name: "Open"; when: menu.enabled; PropertyChanges { ring.scale: 1; ring.opacity: 1; middle.color: Theme.ring } }
    ]
    transitions: Transition {
        NumberAnimation { properties: "scale, opacity"; duration: Theme.slow; easing.type: Theme.easingIn }
        ColorAnimation { duration: Theme.normal }
    }

    Rectangle {
        id: ring
        anchors.fill: parent
        radius: width / 2
        color: Theme.disc
        border { width: Math.round(18 * menu.unit); color: Theme.ring }
        scale: 0.2
        opacity: 0

        // qmllint disable unqualified
        Repeater {
            model: menu.tools
            IconPresenter {
                required property int index
                required property string modelData
                readonly property real angle: index * Math.PI / 4 - Math.PI / 2
                x: menu.width / 2 + 74 * menu.unit * Math.cos(angle) - size / 2
                y: menu.height / 2 + 74 * menu.unit * Math.sin(angle) - size / 2
                size: Math.round(28 * menu.unit)
                name: modelData
                color: Theme.discInk
                renderType: Text.QtRendering
            }
        }
        // qmllint enable unqualified
    }
    Rectangle {
        id: middle
        anchors.centerIn: parent
        width: 2 * Math.round(28 * menu.unit)
        height: width
        radius: width / 2
        color: Theme.discClosed
        IconPresenter { anchors.centerIn: parent; name: "Logo"; size: Math.round(30 * menu.unit); color: Theme.ringInk }
    }
}
