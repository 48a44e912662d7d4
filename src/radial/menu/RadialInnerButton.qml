import QtQuick
import Quillmark.Radial
import Quillmark.Toolkit

// One of up to eight buttons on the disc of the radial menu. Shows the icon of a tool or action, a disc in a color that
// can be selected, or a text box for a number.
RadialPart {
    id: control

    required property RadialButton button
    readonly property alias hovered: area.containsMouse
    readonly property bool isColor: button.icon === "" && !button.isNumeric // whether the button offers a color instead of a tool
    readonly property real direction: (button.angle - 90) * Math.PI / 180

    signal clickedAgain() // second tap of a double tap
    signal typed() // Enter or Escape was pressed in the text box
    signal customValueChanged(string text) // emitted when the text box loses the focus

    Connections { target: control.button; function onTyping() { customValue.forceActiveFocus() } }

    RadialSector {
        id: sector
        anchors.fill: parent
        visible: control.hovered || control.activeFocus
        angle: control.button.angle
        span: 45
        inner: 30
        outer: 126
        color: Theme.discHover
    }
    RadialTouch {
        id: area
        anchors.fill: parent
        containmentMask: sector
        onPressed: isByFinger || control.pressed() // a touch may be a resting palm, so it counts only when it ends
        onTapped: finish(control.clicked)
        onDoubleClicked: { // for the second tap of a double tap, Qt does not emit `clicked`
            finish(control.clickedAgain)
            isResting = true // the release must not count as another tap
        }

        function finish(callback: var) {
            if (isByFinger)
                control.pressed()
            callback()
        }
    }

    FocusRing {
        anchors { fill: face; margins: -4 }
        visible: control.activeFocus
        border.color: Theme.selection // the default color is too light for the white disc in the dark theme
    }
    Column { // has the accessible role, so that screen readers get the position of the visible part
        id: face
        Accessible.role: Accessible.Button
        Accessible.name: control.button.tip === "" ? control.button.label : "%1 %2".arg(control.button.label).arg(control.button.tip)
        Accessible.checkable: true
        Accessible.checked: control.button.isActive
        Accessible.description: control.button.isActive ? "on" : "" // screen readers do not mention the checked state of a button
        Accessible.focusable: true
        Accessible.focused: control.activeFocus
        Accessible.onPressAction: control.act()
        x: Math.round(control.width / 2 + (control.isColor ? 84 : 87) * Math.cos(control.direction) - width / 2)
        y: Math.round(control.height / 2 + (control.isColor ? 84 : 87) * Math.sin(control.direction) - (control.isColor ? height / 2 : 25))
        spacing: 1

        Item {
            x: Math.round((parent.width - width) / 2)
            width: control.isColor ? 44 : 32
            height: width

            Rectangle {
                anchors { fill: parent; margins: -3 }
                radius: width / 2
                color: "transparent"
                visible: control.button.isActive
                border { width: 2; color: Theme.selection }
            }
            ToolBadge {
                anchors.fill: parent
                icon: control.button.icon
                value: control.button.iconBackgroundColor
                ink: control.button.iconForegroundColor
                iconSize: 20
            }
            Rectangle {
                anchors.centerIn: parent
                visible: control.button.isNumeric
                width: 44
                height: 28
                radius: 6
                border { width: customValue.activeFocus ? 2 : 1; color: customValue.activeFocus ? Theme.selection : Theme.outline }
                TextInput {
                    id: customValue
                    objectName: control.button.isNumeric ? "customValue" : ""
                    anchors.fill: parent
                    visible: control.button.isNumeric
                    text: control.button.tip
                    color: Theme.discInk
                    selectionColor: Theme.selection
                    font { family: Theme.family; pixelSize: Theme.body; weight: Font.Medium }
                    horizontalAlignment: Text.AlignHCenter
                    verticalAlignment: Text.AlignVCenter
                    inputMethodHints: Qt.ImhFormattedNumbersOnly
                    onActiveFocusChanged: activeFocus ? selectAll() : control.customValueChanged(text)
                    Keys.onReturnPressed: control.typed()
                    Keys.onEnterPressed: control.typed()
                    Keys.onEscapePressed: control.typed()
                }
                // The first click only focuses the text box, which selects all of the text.
                MouseArea { anchors.fill: parent; enabled: !customValue.activeFocus; onClicked: customValue.forceActiveFocus() }
            }
            Rectangle {
                anchors { left: parent.right; leftMargin: -9; top: parent.top; topMargin: -5 }
                visible: control.button.tip !== "" && !control.button.isNumeric
                width: Math.max(18, tip.implicitWidth + 8)
                height: 18
                radius: 9
                Label {
                    id: tip
                    anchors.centerIn: parent
                    text: control.button.tip
                    color: Theme.discInk
                    font { pixelSize: 11; weight: Font.Medium }
                }
            }
        }
        Label {
            anchors.horizontalCenter: parent.horizontalCenter
            visible: !control.isColor
            text: control.button.label
            color: Theme.discInk
            font { pixelSize: Theme.caption; weight: control.button.isActive ? Font.DemiBold : Font.Normal }
        }
    }
}
