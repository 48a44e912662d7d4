import QtQuick
import Quillmark.Toolkit

// One icon in one colour: a letter of the icon font, or strokes of our own.
Item {
    id: icon

    property string name
    property real size: Theme.icon
    property color color: Theme.text
    property alias renderType: letter.renderType // Text.QtRendering for one that is shown larger or smaller than it is

    implicitWidth: size
    implicitHeight: size
    onNameChanged: {
        if (name !== "" && !(name in IconMap.letters) && !(name in IconMap.strokes))
            console.warn("There is no drawing of the icon", name)
    }

    Text {
        id: letter
        anchors.centerIn: parent
        text: IconMap.letters[icon.name] ?? ""
        textFormat: Text.PlainText
        color: icon.color
        font { family: IconFont.family; pixelSize: icon.size }
        renderType: Text.NativeRendering // as the words beside it, or a graphics card gives it coloured rims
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
