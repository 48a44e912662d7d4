import QtQuick
import QtQuick.Shapes
import Quillmark.Toolkit

// One icon in one colour: a letter of the icon font, or strokes of our own.
Item {
    id: icon

    property string name
    property real size: Theme.icon
    property color color: Theme.text

    readonly property bool hasGraphicsCard: GraphicsInfo.api !== GraphicsInfo.Unknown && GraphicsInfo.api !== GraphicsInfo.Software

    implicitWidth: size
    implicitHeight: size
    onNameChanged: name === "" || name in IconMap.letters || name in IconMap.strokes || console.warn("There is no drawing of the icon", name)

    Text {
        anchors.centerIn: parent
        text: IconMap.letters[icon.name] ?? ""
        color: icon.color
        font { family: IconMap.family; pixelSize: icon.size }
    }

    Shape {
        anchors.centerIn: parent
        width: icon.size
        height: icon.size
        visible: icon.name in IconMap.strokes
        // Clean edges, also when turned. Without a graphics card they are clean anyway, and a layer would keep the old colour.
        layer { enabled: visible && icon.hasGraphicsCard; samples: 4; smooth: true }

        ShapePath {
            scale: Qt.size(icon.size / 24, icon.size / 24)
            strokeColor: icon.color
            strokeWidth: icon.size / 16
            fillColor: "transparent"
            capStyle: ShapePath.RoundCap
            joinStyle: ShapePath.RoundJoin
            PathSvg { path: IconMap.strokes[icon.name] ?? "" }
        }
    }
}
