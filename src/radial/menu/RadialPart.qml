import QtQuick

// What can be pressed on the radial menu: the arrow keys lead from one to the next.
Item {
    readonly property bool keepFocused: true // the page would soon take the keys back

    signal pressed()
    signal clicked()

    function act() {
        pressed()
        clicked()
    }

    Keys.onReturnPressed: act()
    Keys.onEnterPressed: act()
    Keys.onSpacePressed: act()
}
