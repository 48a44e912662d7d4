import QtQuick

// Has a text read out when it has changed. Of changes that follow each other quickly, only the last is read out.
Item {
    id: control

    property string text
    property var cause: text // read out when this changes
    property bool active: true
    property int interval: 100 // in milliseconds
    // Qt tells by itself of a new name or description of what has the keys, but Orca understands that only since Qt 6.8.
    readonly property bool isNameHeard: Accessible.announce !== undefined // qmllint disable

    visible: false
    Accessible.role: Accessible.Notification // is read out when it appears
    Accessible.name: text
    onCauseChanged: if (active) rest.restart() // what gets the keys later is read out by itself
    Component.onCompleted: rest.stop() // what a view says first, the focus tells

    Timer {
        id: rest
        interval: control.interval
        onTriggered: {
            control.visible = control.active && control.text !== ""
            control.visible = false
        }
    }
}
