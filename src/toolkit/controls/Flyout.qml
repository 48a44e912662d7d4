import QtQuick
import QtQuick.Templates as T
import Quillmark.Toolkit

// A small sheet beside the control that opened it. A touch elsewhere closes it, and so does Escape.
T.Popup {
    id: flyout

    implicitWidth: contentWidth + leftPadding + rightPadding
    implicitHeight: contentHeight + topPadding + bottomPadding
    margins: Theme.gap
    padding: Theme.gap
    closePolicy: T.Popup.CloseOnEscape | T.Popup.CloseOnPressOutsideParent

    background: Surface { elevation: 2 }

    // Its own way of hearing that key is to take the focus from where somebody types.
    readonly property Shortcut _escape: Shortcut { sequence: "Escape"; enabled: flyout.visible; onActivated: flyout.close() }

    enter: Transition {
        NumberAnimation { property: "opacity"; from: 0; to: 1; duration: Theme.quick }
        NumberAnimation { property: "scale"; from: 0.96; to: 1; duration: Theme.normal; easing.type: Theme.easingIn }
    }
    exit: Transition { NumberAnimation { property: "opacity"; to: 0; duration: Theme.quick } }
}
