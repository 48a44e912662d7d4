import QtQuick
import Quillmark.Toolkit

// Keeps a view at its far end while its content grows, unless the user has scrolled back.
QtObject {
    id: anchor

    required property Flickable view
    property bool isAcross: false // the content grows to the right, not down
    property real threshold: 0 // distance from the end that still counts as the end
    property int delay: 0      // combines changes within this time, in milliseconds

    property real _end: 0
    readonly property real _newEnd: Math.max(0, isAcross ? view.contentWidth - view.width : view.contentHeight - view.height)
    on_NewEndChanged: {
        if (_end <= (isAcross ? view.contentX : view.contentY) + threshold)
            _timer.start()
        _end = _newEnd
    }
    readonly property Timer _timer: Timer { interval: anchor.delay; onTriggered: anchor._glide.restart() }
    readonly property NumberAnimation _glide: NumberAnimation {
        target: anchor.view
        property: anchor.isAcross ? "contentX" : "contentY"
        to: anchor._newEnd
        duration: Theme.normal
        easing.type: Theme.easingIn
    }
}
