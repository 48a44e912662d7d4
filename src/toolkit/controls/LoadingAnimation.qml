import QtQuick
import Quillmark.Toolkit

// Something is on its way. Show it only after a third of a second: what is quicker needs no sign.
IconPresenter {
    id: busy

    property bool running: visible && enabled

    name: "LoadingAnimation"
    size: 32
    color: Theme.accent

    RotationAnimator on rotation { running: busy.running; from: 0; to: 360; duration: 900; loops: Animation.Infinite }
}
