import QtQuick
import QtQuick.Templates as T
import Quillmark.Toolkit

// A small sheet beside the control that opened it. A touch elsewhere closes it, and so does Escape: the keys are its own while it is open.
T.Popup {
    id: flyout

    implicitWidth: contentWidth + leftPadding + rightPadding
    implicitHeight: contentHeight + topPadding + bottomPadding
    focus: true
    margins: Theme.gap
    padding: Theme.gap
    closePolicy: T.Popup.CloseOnEscape | T.Popup.CloseOnPressOutsideParent

    background: Surface { elevation: 2 }

    enter: Transition {
        NumberAnimation { property: "opacity"; from: 0; to: 1; duration: Theme.quick }
        NumberAnimation { property: "scale"; from: 0.96; to: 1; duration: Theme.normal; easing.type: Theme.easingIn }
    }
    exit: Transition { NumberAnimation { property: "opacity"; to: 0; duration: Theme.quick } }
}
