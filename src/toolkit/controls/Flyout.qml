import QtQuick
import QtQuick.Templates as T
import Quillmark.Toolkit

// A pop-up next to the control that opened it. Escape or a press outside closes it. It gets the focus if it was opened
// with the keyboard. Otherwise the focus stays where it was, for example in a text field.
T.Popup {
    id: flyout

    readonly property T.AbstractButton opener: parent as T.AbstractButton
    property Item _before: null // item that had the focus before the pop-up was opened

    function moveFocus(item: var, isForward: bool) { item.nextItemInFocusChain(isForward).forceActiveFocus(Qt.TabFocusReason) }

    implicitWidth: contentWidth + leftPadding + rightPadding
    implicitHeight: contentHeight + topPadding + bottomPadding
    margins: Theme.gap
    padding: Theme.gap
    // Closes on a release, not on a press, which may be a resting palm.
    closePolicy: T.Popup.CloseOnEscape | T.Popup.CloseOnReleaseOutsideParent
    onAboutToShow: {
        contentItem.parent.Accessible.name = parent.Accessible.name
        _before = parent.Window.activeFocusItem
        focus = opener?.visualFocus ?? false
    }
    onActiveFocusChanged: if (activeFocus && focus) Qt.callLater(moveFocus, contentItem, true) // qmllint disable
    onClosed: {
        if (_before && _before.Window.activeFocusItem === _before.Window.contentItem) // no other item has the focus
            _before.forceActiveFocus(focus ? Qt.TabFocusReason : Qt.OtherFocusReason)
    }

    background: Surface { elevation: 2 }
    contentItem: Item {
        implicitWidth: childrenRect.width
        implicitHeight: childrenRect.height
        Keys.onDownPressed: flyout.moveFocus(Window.activeFocusItem, true)
        Keys.onUpPressed: flyout.moveFocus(Window.activeFocusItem, false)
    }

    // Replaces the Escape key handling of Popup, which would need the focus, and so take it from a text field.
    readonly property Shortcut _escape: Shortcut { sequence: "Escape"; enabled: flyout.visible; onActivated: flyout.close() }

    enter: Transition {
        NumberAnimation { property: "opacity"; from: 0; to: 1; duration: Theme.quick }
        NumberAnimation { property: "scale"; from: 0.96; to: 1; duration: Theme.normal; easing.type: Theme.easingIn }
    }
    // Closes without an animation if it has the focus. Qt removes the focus only after the animation, when another item
    // may already have it.
    exit: focus ? null : _fading
    readonly property Transition _fading: Transition { NumberAnimation { property: "opacity"; to: 0; duration: Theme.quick } }
}
