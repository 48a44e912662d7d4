import QtQuick
import QtQuick.Templates as T
import Quillmark.Toolkit

// The name of the button that it stands in, for those who know only its icon. Whoever presses the button has read enough.
T.ToolTip {
    id: hint

    property bool held: false   // a finger cannot hover: it rests to read
    property bool beside: false // at the left or right, where the next button lies above
    property bool isRead: false
    readonly property T.AbstractButton button: parent as T.AbstractButton
    readonly property bool isLeft: beside && button.mapToItem(null, 0, 0).x > button.Window.width / 2

    visible: text !== "" && (held || button.hovered && !isRead && !PointerWatch.isResting)
    delay: button.pressed ? 0 : 600
    x: !beside ? (button.width - width) / 2 : isLeft ? -width - Theme.gap : button.width + Theme.gap
    y: beside ? (button.height - height) / 2 : -height - Theme.gap
    margins: Theme.gap
    padding: Theme.gap
    implicitWidth: contentItem.implicitWidth + 2 * padding
    implicitHeight: contentItem.implicitHeight + 2 * padding

    contentItem: Label { text: hint.text; color: Theme.panel; font.pixelSize: Theme.caption }
    background: Rectangle { color: Theme.text; radius: Theme.radius }

    Connections {
        target: hint.button
        function onPressed() { hint.isRead = true }
        function onPressAndHold() { hint.held = true }
        function onPressedChanged() { hint.held = hint.held && hint.button.pressed }
        function onHoveredChanged() { hint.isRead = hint.isRead && hint.button.hovered }
    }
}
