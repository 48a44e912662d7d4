import QtQuick
import QtQuick.Templates as T
import Quillmark.Toolkit

// A small sheet beside the control that opened it. A touch elsewhere closes it, and so does Escape. Who opens it with the
// keys goes on in it, with Tab or the arrows; by hand, the keys stay where somebody types.
T.Popup {
    id: flyout

    readonly property T.AbstractButton opener: parent as T.AbstractButton
    property Item _before: null // had the keys

    function reach(item: var, isForward: bool) { item.nextItemInFocusChain(isForward).forceActiveFocus(Qt.TabFocusReason) }

    implicitWidth: contentWidth + leftPadding + rightPadding
    implicitHeight: contentHeight + topPadding + bottomPadding
    margins: Theme.gap
    padding: Theme.gap
    closePolicy: T.Popup.CloseOnEscape | T.Popup.CloseOnReleaseOutsideParent // a hand that rests is not lifted
    onAboutToShow: {
        contentItem.parent.Accessible.name = parent.Accessible.name
        _before = parent.Window.activeFocusItem
        focus = opener?.visualFocus ?? false
    }
    onActiveFocusChanged: if (activeFocus && focus) Qt.callLater(reach, contentItem, true) // qmllint disable
    onClosed: {
        if (_before && _before.Window.activeFocusItem === _before.Window.contentItem) // nobody has taken the keys meanwhile
            _before.forceActiveFocus(focus ? Qt.TabFocusReason : Qt.OtherFocusReason)
    }

    background: Surface { elevation: 2 }
    contentItem: Item {
        implicitWidth: childrenRect.width
        implicitHeight: childrenRect.height
        Keys.onDownPressed: flyout.reach(Window.activeFocusItem, true)
        Keys.onUpPressed: flyout.reach(Window.activeFocusItem, false)
    }

    // Its own way of hearing that key is to take the focus from where somebody types.
    readonly property Shortcut _escape: Shortcut { sequence: "Escape"; enabled: flyout.visible; onActivated: flyout.close() }

    enter: Transition {
        NumberAnimation { property: "opacity"; from: 0; to: 1; duration: Theme.quick }
        NumberAnimation { property: "scale"; from: 0.96; to: 1; duration: Theme.normal; easing.type: Theme.easingIn }
    }
    // With the keys it goes at once: only when it has gone does Qt take them from it, and somebody else may have them by then.
    exit: focus ? null : _fading
    readonly property Transition _fading: Transition { NumberAnimation { property: "opacity"; to: 0; duration: Theme.quick } }
}
