import QtQuick
import Quillmark.Toolkit

// A form field: a label, a control, and an optional error message.
Column {
    id: field

    property string label
    property string error
    default property alias control: place.data

    spacing: Theme.tight
    Component.onCompleted: if (place.children.length > 0) place.children[0].Accessible.name = Qt.binding(() => field.label)

    Label { width: parent.width; text: field.label; muted: true; font.pixelSize: Theme.caption }
    Item { id: place; width: parent.width; height: childrenRect.height }
    Label {
        width: parent.width
        visible: text !== ""
        text: field.error
        color: Theme.danger
        font.pixelSize: Theme.caption
        wrapMode: Text.Wrap
        Accessible.role: Accessible.Notification // screen readers read it when it appears
    }
}
