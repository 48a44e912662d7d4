import QtQuick

// Makes screen readers read a text when it changes. If it changes several times quickly, only the last text is read.
Item {
    id: control

    property string text
    property var cause: text // the text is read when this changes
    property bool active: true // changes of the text are not read while this is false
    property int interval: 100 // in milliseconds
    // Whether Orca reads a new name or description of the focused item by itself. That is the case since Qt 6.8, which
    // has introduced `Accessible.announce`.
    readonly property bool isNameAnnounced: Accessible.announce !== undefined // qmllint disable

    visible: false
    Accessible.role: Accessible.Notification // screen readers read it when it appears
    Accessible.name: text
    onCauseChanged: if (active) readDelay.restart()
    Component.onCompleted: readDelay.stop() // the initial text is not a change, but may have started the timer

    Timer {
        id: readDelay
        interval: control.interval
        onTriggered: {
            control.visible = control.active && control.text !== ""
            control.visible = false
        }
    }
}
