import QtQuick
import Quillmark.Toolkit

// List item that opens a page of the screen. If `folded`, for narrow windows, shows only its icon.
ListItem {
    id: way

    property string title
    property bool folded: false

    text: folded ? "" : title
    Accessible.name: title

    Hint { parent: way; text: way.folded ? way.title : ""; beside: true }
}
