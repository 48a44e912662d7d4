import QtQuick
import Quillmark.Toolkit

// Keeps a view at its far end while its content grows, unless the user has scrolled back.
QtObject {
    id: anchor

    required property Flickable view
    property bool isAcross: false // the content grows to the right, not down
    property real threshold: 0 // so near counts as at the end
    property int delay: 0      // growth within it is followed in one go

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
