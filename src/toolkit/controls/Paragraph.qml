import QtQuick
import Quillmark.Toolkit

// Sentences to be read at leisure. Their lines take whole pixels, or what stands below them would lie between two.
Label {
    muted: true
    wrapMode: Text.Wrap
    lineHeightMode: Text.FixedHeight
    lineHeight: 23
}
