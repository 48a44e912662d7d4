import QtQuick
import Quillmark.Toolkit

// Text of the program itself.
Text {
    property bool muted: false

    color: muted ? Theme.textMuted : Theme.text
    font { family: Theme.family; pixelSize: Theme.body }
    verticalAlignment: Text.AlignVCenter
    elide: Text.ElideRight
    renderType: Text.NativeRendering
}
