import QtQuick
import Quillmark.Toolkit

// Makes a file's name fit on two lines: one that is too long is cut in its middle, for number and ending come last.
TextMetrics {
    required property real lineWidth

    font { family: Theme.family; pixelSize: Theme.body; weight: Font.DemiBold } // as the chosen one is written
    elide: Qt.ElideMiddle
    elideWidth: 1.75 * lineWidth // a line breaks before its end
}
