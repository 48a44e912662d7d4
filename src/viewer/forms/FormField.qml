import QtQuick
import QtQuick.Templates as T
import Quillmark.Toolkit
import Quillmark.Viewer

// A form field that is being filled in, exactly where it stands on the page. Its units are the page's.
FocusScope {
    id: control

    required property DocumentFormField field

    Rectangle {
        id: ground
        anchors.fill: parent
        color: control.field.background
        border { width: control.activeFocus ? 1.5 : control.field.strokeThickness; color: control.activeFocus ? Theme.selection : control.field.stroke }
    }

    Loader {
        anchors.fill: parent
        focus: true
        sourceComponent: [line, lines, line, tick, tick, choice, signature][control.field.kind]
    }

    // What moves the caret is not to scroll the page.
    Keys.onPressed: event => event.accepted = [Qt.Key_Left, Qt.Key_Up, Qt.Key_Right, Qt.Key_Down, Qt.Key_PageUp, Qt.Key_PageDown, Qt.Key_Home, Qt.Key_End].includes(event.key)

    // Asked by what has the focus, before that turns to Qt's own order.
    Item {
        id: order
        Keys.onTabPressed: control.field.moveOn(1)
        Keys.onBacktabPressed: control.field.moveOn(-1)
    }

    // qmllint disable unqualified
    Component {
        id: line
        T.TextField {
            id: input
            focus: true
            Keys.forwardTo: order
            text: control.field.text
            readOnly: control.field.isReadonly
            echoMode: control.field.kind === DocumentFormField.Password ? TextInput.Password : TextInput.Normal
            maximumLength: control.field.maxLength
            horizontalAlignment: control.field.alignment
            verticalAlignment: TextInput.AlignVCenter
            leftPadding: 2
            rightPadding: 2
            color: control.field.foreground
            selectionColor: Theme.selection
            font { pixelSize: control.field.fontSize; letterSpacing: control.field.characterSpacing }
            onTextEdited: control.field.type(text)
            onAccepted: control.field.leave()
            onActiveFocusChanged: activeFocus || control.field.leave()
            Connections {
                target: control.field
                function onValueChanged() { input.text = control.field.text }
            }
        }
    }
    Component {
        id: lines
        T.TextArea {
            id: area
            property string shown: control.field.text

            focus: true
            Keys.forwardTo: order
            text: shown
            readOnly: control.field.isReadonly
            wrapMode: TextEdit.Wrap
            horizontalAlignment: control.field.alignment
            padding: 2
            color: control.field.foreground
            selectionColor: Theme.selection
            font { pixelSize: control.field.fontSize; letterSpacing: control.field.characterSpacing }
            onTextChanged: text === shown || control.field.type(text.slice(0, control.field.maxLength))
            onActiveFocusChanged: activeFocus || control.field.leave()
            Connections {
                target: control.field
                function onValueChanged() { area.text = area.shown }
            }
        }
    }
    Component {
        id: tick
        T.AbstractButton {
            focus: true
            Keys.forwardTo: order
            enabled: !control.field.isReadonly
            onClicked: control.field.press()
            Text {
                anchors.centerIn: parent
                visible: control.field.isOn
                text: control.field.kind === DocumentFormField.RadioButton ? "●" : "✓"
                color: control.field.foreground
                font.pixelSize: Math.min(control.width, control.height) * 0.8
            }
        }
    }
    Component {
        id: signature
        T.AbstractButton {
            readonly property bool keepFocused: true

            focus: true
            Keys.forwardTo: order
            onClicked: control.field.sign()
            Text {
                anchors.centerIn: parent
                visible: !control.field.isOn
                text: "SIGN"
                color: control.field.foreground
                font { pixelSize: Math.max(control.height / 2.5, 1); bold: true }
            }
            PathPicture { anchors.fill: parent; path: control.field.signature } // qmllint disable
        }
    }
    // qmllint disable unqualified
    Component {
        id: choice
        T.ComboBox {
            id: box
            focus: true
            Keys.forwardTo: order
            enabled: !control.field.isReadonly
            model: control.field.options
            currentIndex: control.field.options.indexOf(control.field.text)
            onActivated: control.field.choose(currentText)
            contentItem: Text {
                leftPadding: 2
                text: control.field.text
                color: control.field.foreground
                verticalAlignment: Text.AlignVCenter
                font.pixelSize: control.field.fontSize
            }
            delegate: T.ItemDelegate {
                required property string modelData
                required property int index

                width: box.width
                height: control.field.fontSize * 1.6
                contentItem: Text {
                    leftPadding: 2
                    text: modelData
                    color: Theme.text
                    verticalAlignment: Text.AlignVCenter
                    font.pixelSize: control.field.fontSize
                }
                background: Rectangle { color: box.highlightedIndex === index ? Theme.accentSoft : Theme.raised }
            }
            popup: T.Popup {
                y: box.height
                width: box.width
                implicitHeight: Math.min(contentItem.implicitHeight, 8 * 1.6 * control.field.fontSize)
                contentItem: ListView { implicitHeight: contentHeight; clip: true; model: box.delegateModel; currentIndex: box.highlightedIndex }
                background: Rectangle { color: Theme.raised; border.color: Theme.outline }
            }
        }
    }
    // qmllint enable unqualified
}
