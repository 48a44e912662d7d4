import QtQuick

// Base of all buttons on the radial menu. The arrow keys move the focus between them.
Item {
    readonly property bool keepFocused: true // otherwise the document would take the focus back
    property Item fallbackFocusItem // gets the focus if this part is hidden after it was pressed

    signal pressed()
    signal clicked()

    function act() {
        pressed()
        clicked()
        if (!visible)
            fallbackFocusItem.forceActiveFocus(Qt.TabFocusReason)
    }

    Keys.onReturnPressed: act()
    Keys.onEnterPressed: act()
    Keys.onSpacePressed: act()
}
