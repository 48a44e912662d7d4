import QtQuick
import Quillmark.Toolkit

// Elides a file name so that it fits on two lines. The middle is omitted, because a number and the extension are at the
// end.
TextMetrics {
    required property real lineWidth

    // The font of a selected row, which is wider than that of other rows.
    font { family: Theme.family; pixelSize: Theme.body; weight: Font.DemiBold }
    elide: Qt.ElideMiddle
    elideWidth: 1.75 * lineWidth // less than two lines, because of word wrapping
}
