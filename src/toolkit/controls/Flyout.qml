import QtQuick
import QtQuick.Templates as T
import Quillmark.Toolkit

// A small sheet beside the control that opened it. A touch elsewhere closes it.
T.Popup {
    id: flyout

    property Item _before: null // who had the keys: Qt gives them back to nobody

    implicitWidth: contentWidth + leftPadding + rightPadding
    implicitHeight: contentHeight + topPadding + bottomPadding
    margins: Theme.gap
    padding: Theme.gap
    focus: true // Escape closes it, and nothing below it
    closePolicy: T.Popup.CloseOnEscape | T.Popup.CloseOnPressOutsideParent
    onAboutToShow: _before = parent.Window.activeFocusItem
    onClosed: parent?.Window.activeFocusItem === parent?.Window.contentItem && _before?.forceActiveFocus()

    background: Surface { elevation: 2 }

    enter: Transition {
        NumberAnimation { property: "opacity"; from: 0; to: 1; duration: Theme.quick }
        NumberAnimation { property: "scale"; from: 0.96; to: 1; duration: Theme.normal; easing.type: Theme.easingIn }
    }
    exit: Transition { NumberAnimation { property: "opacity"; to: 0; duration: Theme.quick } }
}
