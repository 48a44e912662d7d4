import QtQuick
import Quillmark.Toolkit

// A way to a page of the screen, listed at its left. Folded, for narrow windows, only its icon shows.
ListItem {
    id: way

    property string title
    property bool folded: false

    text: folded ? "" : title
    Accessible.name: title

    Hint { parent: way; text: way.folded ? way.title : ""; beside: true }
}
