import QtQuick
import Quillmark.Toolkit

// A row for a file: a name that is too long is cut in its middle, for number and ending come last, and a hint has all of it.
ListItem {
    id: control

    property alias name: shortened.text

    text: shortened.elidedText
    Accessible.name: name

    FileName { id: shortened; lineWidth: control.lineWidth }
    Hint { parent: control; beside: true; text: control.text === control.name ? "" : control.name }
}
