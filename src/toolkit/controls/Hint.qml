import QtQuick
import QtQuick.Templates as T
import Quillmark.Toolkit

// The name of a control that shows only an icon.
T.ToolTip {
    id: hint

    delay: 600
    x: parent ? (parent.width - width) / 2 : 0
    y: -height - Theme.gap
    margins: Theme.gap
    padding: Theme.gap
    implicitWidth: contentItem.implicitWidth + 2 * padding
    implicitHeight: contentItem.implicitHeight + 2 * padding

    contentItem: Label { text: hint.text; color: Theme.panel; font.pixelSize: Theme.caption }
    background: Rectangle { color: Theme.text; radius: Theme.radius }
}
