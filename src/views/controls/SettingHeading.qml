import QtQuick
import Quillmark.Toolkit

// Above settings that belong together.
Label {
    leftPadding: Theme.inset
    topPadding: Theme.wide
    bottomPadding: Theme.gap
    font { pixelSize: Theme.title; weight: Font.DemiBold }
    Accessible.role: Accessible.Heading
}
