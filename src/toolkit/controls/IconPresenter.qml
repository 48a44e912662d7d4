import QtQuick
import Quillmark.Toolkit

// One icon in one colour: a letter of the icon font, or strokes of our own.
Item {
    id: icon

    property string name
    property real size: Theme.icon
    property color color: Theme.text

    implicitWidth: size
    implicitHeight: size
    onNameChanged: {
        if (name !== "" && !(name in IconMap.letters) && !(name in IconMap.strokes))
            console.warn("There is no drawing of the icon", name)
    }

    Text {
        anchors.centerIn: parent
        text: IconMap.letters[icon.name] ?? ""
        textFormat: Text.PlainText
        color: icon.color
        font { family: IconFont.family; pixelSize: icon.size }
    }

    IconStrokes {
        anchors.centerIn: parent
        width: icon.size
        height: icon.size
        visible: icon.name in IconMap.strokes
        path: IconMap.strokes[icon.name] ?? ""
        color: icon.color
    }
}
