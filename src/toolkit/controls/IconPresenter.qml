import QtQuick
import Quillmark.Toolkit

// Shows an icon from `IconMap` in a single color.
Item {
    id: icon

    property string name
    property real size: Theme.icon
    property color color: Theme.text
    property alias renderType: glyph.renderType // set it to Text.QtRendering for icons that are scaled

    implicitWidth: size
    implicitHeight: size
    onNameChanged: {
        if (name !== "" && !(name in IconMap.glyphs) && !(name in IconMap.strokes))
            console.warn("There is no drawing of the icon", name)
    }

    Text {
        id: glyph
        anchors.centerIn: parent
        text: IconMap.glyphs[icon.name] ?? ""
        textFormat: Text.PlainText
        color: icon.color
        font { family: IconFont.family; pixelSize: icon.size }
        renderType: Text.NativeRendering // like the text next to it; otherwise a GPU would draw colored fringes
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
