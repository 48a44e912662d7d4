import QtQuick
import Quillmark.Toolkit

// Text with several lines. Their height is a whole number of pixels, because otherwise the items below would be
// blurred.
Label {
    muted: true
    wrapMode: Text.Wrap
    lineHeightMode: Text.FixedHeight
    lineHeight: 23
}
