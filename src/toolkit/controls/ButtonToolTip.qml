import QtQuick
import QtQuick.Templates as T
import Quillmark.Toolkit

// Tool tip of its parent button, for buttons that only have an icon. Disappears when the button is pressed. Only
// created while the pointer is at the button, because a window has dozens of buttons.
Loader {
    id: hint

    property string text
    property bool beside: false // shows the tool tip on the left or right, for buttons in a vertical column
    readonly property T.AbstractButton button: parent as T.AbstractButton
    readonly property bool isPressed: text !== "" && button.pressed
    readonly property bool isByFinger: PointerWatch.isByFinger

    function showForTouch() { item.isTouchHeld = true }

    // Connected only during a touch. While `pressAndHold` is connected, a button does not emit `clicked` for a long
    // press, but slow clicks of a mouse or pen must work. `Connections` cannot be used, because Qt would regard the
    // signal as connected even after the touch.
    onIsPressedChanged: isPressed && isByFinger ? button.pressAndHold.connect(showForTouch) : button.pressAndHold.disconnect(showForTouch)
    active: text !== "" && (button.hovered || button.pressed)
    // qmllint disable unqualified
    sourceComponent: T.ToolTip {
        id: toolTip

        property bool isTouchHeld: false // a finger rests on the button, which replaces hovering
        property bool isRead: false
        property bool isWaiting: false // set after creation, because a tip that is visible from the start has no delay
        readonly property bool isLeft: hint.beside && hint.button.mapToItem(null, 0, 0).x > hint.button.Window.width / 2

        parent: hint.button
        text: hint.text
        visible: isTouchHeld || isWaiting && hint.button.hovered && !hint.button.pressed && !isRead && !PointerWatch.isResting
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
            function onPressedChanged() { toolTip.isTouchHeld = false; toolTip.isRead = true }
        }
    }
    // qmllint enable unqualified
}
