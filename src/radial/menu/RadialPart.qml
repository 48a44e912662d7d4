import QtQuick

// What can be pressed on the radial menu: the arrow keys lead from one to the next.
Item {
    readonly property bool keepFocused: true // the page would soon take the keys back
    property Item heir // gets the keys when this part has led to another page, and is not on that

    signal pressed()
    signal clicked()

    function act() {
        pressed()
        clicked()
        if (!visible)
            heir.forceActiveFocus(Qt.TabFocusReason)
    }

    Keys.onReturnPressed: act()
    Keys.onEnterPressed: act()
    Keys.onSpacePressed: act()
}
