import QtQuick
import Quillmark.Toolkit

// List item that opens a page of the screen. If `folded`, for narrow windows, shows only its icon.
ListItem {
    id: entry

    property string title
    property bool folded: false

    text: folded ? "" : title
    Accessible.name: title

    ButtonToolTip { parent: entry; text: entry.folded ? entry.title : ""; beside: true }
}
