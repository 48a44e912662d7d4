import QtQuick
import Quillmark.Toolkit

// Text of the program, or out of a document: what looks like markup in it is shown as it stands.
Text {
    property bool muted: false

    color: muted ? Theme.textMuted : Theme.text
    font { family: Theme.family; pixelSize: Theme.body }
    textFormat: Text.PlainText
    verticalAlignment: Text.AlignVCenter
    elide: Text.ElideRight
    renderType: Text.NativeRendering
    Accessible.role: Accessible.StaticText
    Accessible.name: text
}
