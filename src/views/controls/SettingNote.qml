import QtQuick
import Quillmark.Toolkit

// Explanation below a setting.
Label {
    leftPadding: Theme.inset
    rightPadding: Theme.inset
    bottomPadding: Theme.gap
    muted: true
    wrapMode: Text.Wrap
    font.pixelSize: Theme.caption
}
