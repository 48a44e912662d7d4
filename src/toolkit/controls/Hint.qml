import QtQuick
import QtQuick.Templates as T
import Quillmark.Toolkit

// The name of the button that it stands in, for those who know only its icon. Whoever presses the button has read enough.
// It is there only while somebody is at the button: a window has dozens of them.
Loader {
    id: hint

    property string text
    property bool beside: false // at the left or right, where the next button lies above
    readonly property T.AbstractButton button: parent as T.AbstractButton
    readonly property bool isPressed: text !== "" && button.pressed
    readonly property bool isByFinger: PointerWatch.isByFinger

    function rest() { item.held = true }

    // A button that tells of `pressAndHold` is not clicked after it, and once it has told `Connections`, it does so for
    // ever. Only a finger rests to read: a mouse or a pen, which hovers, may be slow.
    onIsPressedChanged: isPressed && isByFinger ? button.pressAndHold.connect(rest) : button.pressAndHold.disconnect(rest)
    active: text !== "" && (button.hovered || button.pressed)
    // qmllint disable unqualified
    sourceComponent: T.ToolTip {
        id: sheet

        property bool held: false // a finger cannot hover: it rests to read
        property bool isRead: false
        property bool isWaiting: false // what is visible from the beginning knows no delay
        readonly property bool isLeft: hint.beside && hint.button.mapToItem(null, 0, 0).x > hint.button.Window.width / 2

        parent: hint.button
        text: hint.text
        visible: held || isWaiting && hint.button.hovered && !hint.button.pressed && !isRead && !PointerWatch.isResting
        delay: hint.button.pressed ? 0 : 600
        x: !hint.beside ? (parent.width - width) / 2 : isLeft ? -width - Theme.gap : parent.width + Theme.gap
        y: hint.beside ? (parent.height - height) / 2 : -height - Theme.gap
        margins: Theme.gap
        padding: Theme.gap
        implicitWidth: contentItem.implicitWidth + 2 * padding
        implicitHeight: contentItem.implicitHeight + 2 * padding

        Component.onCompleted: isWaiting = true

        contentItem: Label { text: hint.text; color: Theme.panel; font.pixelSize: Theme.caption }
        background: Rectangle { color: Theme.text; radius: Theme.radius }

        Connections {
            target: hint.button
            function onPressedChanged() { sheet.held = false; sheet.isRead = true }
        }
    }
    // qmllint enable unqualified
}
