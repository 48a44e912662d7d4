import QtQuick
import Quillmark.Toolkit

// A field for a number that may have a fraction, such as a thickness. The number is applied by Enter, and when the
// field loses the focus. Shows `value`, or a dash for NaN. Emits `valueModified` with the number that the user enters,
// but does not change `value` itself.
FocusScope {
    id: control

    property real value: 0
    property alias from: entry.from
    property alias to: entry.to
    property alias rightPadding: box.rightPadding

    signal valueModified(real value)

    property bool isReady: false // set when the initial value and bounds are known

    function showValue() { box.text = entry.print(value) } // qmllint disable

    implicitWidth: 64
    implicitHeight: Theme.control
    onValueChanged: showValue()
    Component.onCompleted: {
        isReady = true
        showValue()
    }

    NumberEntry {
        id: entry
        value: control.value
        from: -1e300
        to: 1e300
        onEdited: number => control.valueModified(number)
        onBoundsChanged: {
            if (control.isReady && (control.value < from || control.value > to))
                control.valueModified(Math.max(from, Math.min(control.value, to)))
        }
    }
    TextBox {
        id: box
        objectName: "input"
        anchors.fill: parent
        focus: true
        leftPadding: Theme.gap
        rightPadding: Theme.gap
        horizontalAlignment: Text.AlignHCenter
        Accessible.name: control.Accessible.name
        inputMethodHints: Qt.ImhFormattedNumbersOnly
        isNumber: true
        onEditingFinished: text = entry.commit(text)
    }
}
