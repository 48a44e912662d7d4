import QtQuick
import QtQuick.Templates as T
import Quillmark.Toolkit

// A slider and a text box for `value`. The text box shows a dash if `hasSeveralValues` is true. Emits `moved` while the
// user changes the number, and `chosen` once at the end, but does not change `value` itself.
Item {
    id: control

    property alias from: slider.from
    property alias to: slider.to
    property real value
    property alias stepSize: slider.stepSize
    property bool hasSeveralValues: false
    property string name // accessible name
    property string unit
    property bool typed: true // false for a slider without a text box
    property color tint: Theme.accent
    property bool fading: false // for an opacity: the track fades from transparent to the color

    signal moved(real value)
    signal chosen(real value)

    implicitWidth: 264
    implicitHeight: Theme.control

    T.Slider {
        id: slider

        property bool isDragged: false

        anchors { left: parent.left; right: control.typed ? box.left : parent.right; rightMargin: control.typed ? Theme.inset : 0 }
        height: parent.height
        stepSize: 1
        Accessible.name: control.name
        opacity: DisabledLook.opacity
        onMoved: {
            isDragged = pressed
            control.moved(value)
            if (pressed)
                return
            control.chosen(value) // after a change with the keyboard, there is no release that would emit `chosen`
            value = control.value
        }
        onPressedChanged: {
            if (pressed || !isDragged)
                return
            isDragged = false
            control.chosen(value)
        }

        // While the slider is dragged, it follows the pointer instead of `value`.
        Binding on value { when: !slider.pressed; value: control.value; restoreMode: Binding.RestoreNone }

        background: Rectangle {
            anchors.verticalCenter: parent?.verticalCenter
            width: slider.width
            height: control.fading ? 14 : 4
            radius: height / 2
            color: control.fading ? Theme.paper : Theme.outline
            border { width: control.fading ? 1 : 0; color: Theme.outline }

            Rectangle {
                visible: !control.fading
                width: slider.handle.x + slider.handle.width / 2
                height: parent.height
                radius: parent.radius
                color: control.tint
            }
            Rectangle {
                visible: control.fading
                anchors { fill: parent; margins: 1 }
                radius: parent.radius
                gradient: Gradient {
                    orientation: Gradient.Horizontal
                    GradientStop { position: 0; color: Qt.alpha(control.tint, 0) }
                    GradientStop { position: 1; color: control.tint }
                }
            }
        }

        handle: Rectangle {
            x: slider.visualPosition * (slider.width - width)
            anchors.verticalCenter: parent?.verticalCenter
            width: 22
            height: 22
            radius: 11
            color: Theme.raised
            border { width: slider.pressed || slider.visualFocus ? 4 : 2; color: Theme.accent }
            Behavior on border.width { NumberAnimation { duration: Theme.quick } }
        }
    }

    SimpleNumericTextBox {
        id: box
        anchors.right: parent.right
        visible: control.typed
        Accessible.name: control.name
        rightPadding: control.unit === "" ? Theme.gap : Theme.wide
        from: control.from
        to: control.to
        value: control.hasSeveralValues ? NaN : Math.round(control.value)
        onValueModified: value => {
            control.moved(value)
            control.chosen(value)
        }

        Label {
            anchors { right: parent.right; rightMargin: Theme.gap; verticalCenter: parent.verticalCenter }
            text: control.unit
            muted: true
        }
    }
}
