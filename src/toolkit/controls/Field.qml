import QtQuick
import Quillmark.Toolkit

// What is asked, the control that answers it, and if need be why the answer cannot be taken.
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
        Accessible.role: Accessible.Notification // is read out when it appears
    }
}
