import QtQuick
import Quillmark.Toolkit

// A number with a fraction, such as a thickness, taken on Enter and on leaving. It shows `value`, or a dash for none (NaN),
// and `valueModified` tells what the user wants instead.
FocusScope {
    id: control

    property real value: 0
    property alias from: entry.from
    property alias to: entry.to
    property alias rightPadding: box.rightPadding

    signal valueModified(real value)

    property bool isReady: false // before that, neither the value nor the bounds are what they will be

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
