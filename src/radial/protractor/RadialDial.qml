import QtQuick
import Quillmark.Presentation
import Quillmark.Radial
import Quillmark.Toolkit
import Quillmark.Viewer

// The protractor: two rulers, and a ring that shows the angle between them. Strokes that begin near a ruler snap to it.
Item {
    id: dial

    required property WorkspaceViewModel viewModel
    required property DocumentViewer viewer
    required property Item menu

    Component.onCompleted: code.load()

    PageMeasure { id: pageMeasure; viewModel: dial.viewModel; viewer: dial.viewer }
    RadialDialCode {
        id: code
        protractor: dial.viewModel.protractor
        viewer: dial.viewer
        desk: dial
        menu: dial.menu
        container: container
        inset: inset
        ring: ring
    }

    // qmllint disable unqualified
    component Guide: RadialDialGuide {
        x: container.width / 2
        y: container.height / 2
        width: Math.ceil(Math.hypot(dial.width, dial.height))
        height: 46
        transformOrigin: Item.TopLeft
        measure: pageMeasure
        start: container.width / 2
        body: Theme.glass
        ink: Theme.selection
    }
    // qmllint enable unqualified

    Item {
        id: container
        objectName: "container"
        x: code.place.x
        y: code.place.y
        width: 308
        height: 308
        opacity: code.isFaded ? 0.35 : 1
        Behavior on opacity { NumberAnimation { duration: Theme.quick } }

        Guide { objectName: "guideHorizontal" }
        Guide { objectName: "guideRotated"; rotation: -code.degrees }

        ProtractorRing { id: ring; objectName: "ring"; anchors.fill: parent; breadth: 44; glass: Theme.glass; ink: Theme.selection }

        RadialSector {
            id: arc
            anchors.fill: parent
            angle: code.degrees <= 180 ? 90 - code.degrees / 2 : 270 - code.degrees / 2
            span: code.degrees <= 180 ? code.degrees : 360 - code.degrees
            outer: 76
            color: "#291f7f7c"
        }
        RadialSector { anchors.fill: parent; angle: arc.angle; span: arc.span; inner: 75; outer: 77; color: Theme.selection }

        Item { // label with the angle, where the second ruler crosses the ring
            anchors.centerIn: parent
            enabled: false // otherwise the label would receive the presses that are meant for the ring
            rotation: -code.degrees
            Rectangle {
                x: 132 - width / 2
                y: -height / 2
                rotation: code.degrees
                width: 64
                height: Theme.control
                radius: height / 2
                color: Theme.selection
                Label {
                    objectName: "angle"
                    anchors.centerIn: parent
                    text: code.label
                    color: Theme.paper
                    font { pixelSize: Theme.title; weight: Font.DemiBold }
                }
            }
        }
        Rectangle {
            id: inset
            objectName: "inset"
            anchors.centerIn: parent
            width: Theme.control
            height: width
            radius: height / 2
            color: Theme.paper
            border { width: 2; color: Theme.selection }
            IconPresenter { anchors.centerIn: parent; enabled: false; name: "Close"; size: Theme.iconSmall; color: Theme.selection }
        }
    }
}
