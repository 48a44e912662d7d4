import QtQuick
import Quillmark.Toolkit

// List item that opens a part of a full-screen view, such as the settings. In narrow windows, it shows only its icon.
ListItem {
    id: entry

    property string title
    property bool iconOnly: false

    text: iconOnly ? "" : title
    Accessible.name: title

    ButtonToolTip { parent: entry; text: entry.iconOnly ? entry.title : ""; beside: true }
}
