import QtQuick
import Quillmark.Toolkit

// What a setting means, in a sentence below it.
Label {
    leftPadding: Theme.inset
    rightPadding: Theme.inset
    bottomPadding: Theme.gap
    muted: true
    wrapMode: Text.Wrap
    font.pixelSize: Theme.caption
}
