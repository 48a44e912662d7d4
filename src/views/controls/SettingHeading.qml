import QtQuick
import Quillmark.Toolkit

// Heading of a group of settings.
Label {
    leftPadding: Theme.inset
    topPadding: Theme.wide
    bottomPadding: Theme.gap
    font { pixelSize: Theme.title; weight: Font.DemiBold }
    Accessible.role: Accessible.Heading
}
