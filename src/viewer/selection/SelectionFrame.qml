import QtQuick
import QtQuick.Shapes
import Quillmark.Toolkit
import Quillmark.Viewer

// Displays the frame around a selection.
SelectionVisual {
    id: visual

    Rectangle {
        x: visual.frame.x
        y: visual.frame.y
        width: visual.frame.width
        height: visual.frame.height
        color: "transparent"
        border { width: 2 * visual.pixel; color: Theme.selection }
        opacity: visual.isChanging ? 0.4 : 1
    }

    Rectangle {
        visible: visual.isChanging
        x: visual.target.x
        y: visual.target.y
        width: visual.target.width
        height: visual.target.height
        rotation: visual.rotationInDegrees
        color: Theme.selectedText
        border { width: 2 * visual.pixel; color: Theme.selection }
    }

    Item {
        visible: visual.canRotate && !visual.isChanging

        Rectangle {
            x: visual.rotationHandle.x - width / 2
            y: visual.rotationHandle.y
            width: 2 * visual.pixel
            height: visual.frame.y - y
            color: Theme.selection
        }
        Knob { place: visual.rotationHandle; pixel: visual.pixel; fill: Theme.selection }
    }

    Repeater {
        model: visual.isChanging ? [] : visual.handles
        Knob { required property point modelData; place: modelData; pixel: visual.pixel } // qmllint disable unqualified
    }

    Repeater {
        model: visual.draggedHandle
        // qmllint disable unqualified
        Knob {
            required property point modelData
            required property int index
            place: modelData
            pixel: visual.pixel
            opacity: index === 0 ? 0.4 : 1
        }
        // qmllint enable unqualified
    }

    Shape {
        // Only shown during a drag, because it would cover the color of the shape's own line.
        visible: visual.vertices.length > 0 && visual.isChanging
        ShapePath {
            strokeColor: Theme.selection
            strokeWidth: 1.5 * visual.pixel
            strokeStyle: ShapePath.DashLine
            fillColor: "transparent"
            PathPolyline { path: visual.outline }
        }
    }
    Repeater {
        model: visual.vertices
        // qmllint disable unqualified
        Knob {
            required property point modelData
            place: modelData
            pixel: visual.pixel
            size: 16
            fill: Theme.selection
        }
        // qmllint enable unqualified
    }

    Rectangle {
        visible: visual.angleText !== ""
        x: visual.frame.x + (visual.frame.width - width) / 2
        y: visual.rotationHandle.y - height - 12 * visual.pixel
        width: angle.implicitWidth + 16 * visual.pixel
        height: 28 * visual.pixel
        radius: height / 2
        color: Theme.selection
        Text {
            id: angle
            anchors.centerIn: parent
            text: visual.angleText
            textFormat: Text.PlainText
            color: Theme.paper
            font { family: Theme.family; pixelSize: Theme.body * visual.pixel; weight: Font.DemiBold }
        }
    }
}
