import QtQuick
import Quillmark.Toolkit

// A list row for a file. A long name is elided in the middle, because a number and the extension are at its end. A tool
// tip shows the full name.
ListItem {
    id: control

    property alias name: shortened.text

    text: shortened.elidedText
    Accessible.name: name

    FileName { id: shortened; lineWidth: control.lineWidth }
    ButtonToolTip { parent: control; beside: true; text: control.text === control.name ? "" : control.name }
}
