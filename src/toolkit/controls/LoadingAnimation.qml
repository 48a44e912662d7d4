import QtQuick
import Quillmark.Toolkit

// Indicates that something is loading. Show it only after `Theme.loadingDelay`, because shorter waits need no indicator.
IconPresenter {
    id: busy

    property bool running: visible && enabled

    name: "LoadingAnimation"
    size: 32
    color: Theme.accent

    RotationAnimator on rotation { running: busy.running; from: 0; to: 360; duration: 900; loops: Animation.Infinite }
}
