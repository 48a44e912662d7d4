import QtQuick
import Quillmark.Presentation
import Quillmark.Radial
import Quillmark.Toolkit

// Briefly shows the value that the user has just changed with the rotary dial. Does not react to input.
Item {
    id: hud

    required property WorkspaceViewModel viewModel
    property DocVM document: null

    enabled: false // input goes to the page below

    RadialHudCode {
        id: code
        viewModel: hud.viewModel
        document: hud.document
        onValueChanged: fade.restart()
        onSelectedItemChanged: fade.complete()
    }

    SequentialAnimation {
        id: fade
        PropertyAction { target: readout; property: "opacity"; value: 1 }
        PauseAnimation { duration: 1000 }
        NumberAnimation { target: readout; property: "opacity"; to: 0; duration: 400; easing.type: Easing.OutCubic }
    }

    ValueDisplay {
        id: readout
        objectName: "readout"
        anchors.horizontalCenter: parent.horizontalCenter
        visible: opacity > 0 && code.selectedItem !== HudItem.Unknown
        opacity: 0
        text: code.selectedItem === HudItem.GridOverlay ? "" : code.text

        Item {
            width: code.selectedItem === HudItem.GridOverlay ? names.width : 44
            height: readout.height
            clip: true

            Rectangle {
                anchors.centerIn: parent
                visible: code.selectedItem === HudItem.Thickness
                width: 44
                height: Math.min(28, code.thicknessValue)
                radius: height / 2
                color: code.color
                border { width: 1; color: "#33000000" }
            }
            Rectangle {
                anchors.centerIn: parent
                visible: code.selectedItem === HudItem.Opacity
                width: 28
                height: 28
                radius: 14
                color: code.color
                opacity: code.opacityValue
            }
            Column {
                id: names
                visible: code.selectedItem === HudItem.GridOverlay
                y: -code.selectedMode * readout.height
                Behavior on y { NumberAnimation { duration: 350; easing.type: Easing.OutCirc } }
                Repeater {
                    model: code.modeNames
                    // qmllint disable unqualified
                    Label {
                        required property string modelData
                        anchors.horizontalCenter: parent?.horizontalCenter
                        height: readout.height
                        verticalAlignment: Text.AlignVCenter
                        text: modelData
                        font { pixelSize: Theme.title; weight: Font.DemiBold }
                    }
                    // qmllint enable unqualified
                }
            }
        }
    }
}
