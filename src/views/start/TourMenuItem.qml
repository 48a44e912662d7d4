import QtQuick
import Quillmark.Toolkit

// Button of the main menu in the tour. While it is enabled, its explanation is visible next to it, and extends upwards
// if `isInverted`.
Item {
    id: entry

    property string title
    property string description
    property string icon
    property bool isInverted: false

    width: 48
    height: 48
    states: [
        State { name: "Normal"; when: !entry.enabled },
        State {
            name: "Pressed"
            when: entry.enabled
            PropertyChanges { ground.color: Theme.accentSoft; callout.opacity: 1; callout.x: entry.width + Theme.wide }
        }
    ]
    transitions: Transition {
        NumberAnimation { properties: "opacity, x"; duration: Theme.slow; easing.type: Theme.easingIn }
        ColorAnimation { duration: Theme.normal }
    }

    Rectangle { id: ground; anchors.fill: parent; radius: Theme.radius; color: "transparent" }
    IconPresenter {
        anchors.centerIn: parent
        name: entry.icon
        color: entry.enabled ? Theme.accentSoftInk : Theme.text
        renderType: Text.QtRendering
    }
    Surface {
        id: callout
        x: entry.width
        y: entry.isInverted ? entry.height - height : 0
        visible: opacity > 0
        opacity: 0
        elevation: 2
        width: 264
        height: words.height + 2 * Theme.margin

        Rectangle {
            x: -width / 2
            y: (entry.isInverted ? parent.height - entry.height / 2 : entry.height / 2) - height / 2
            width: 14
            height: width
            rotation: 45
            color: callout.color
        }
        Column {
            id: words
            x: Theme.margin
            y: Theme.margin
            width: parent.width - 2 * x
            spacing: Theme.tight
            Label { width: parent.width; text: entry.title; font { pixelSize: Theme.title; weight: Font.DemiBold } }
            Paragraph { width: parent.width; text: entry.description }
        }
    }
}
