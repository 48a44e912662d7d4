import QtQuick
import Quillmark.Toolkit

// Plain text of the program or of a document. Markup in the text is not interpreted.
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
