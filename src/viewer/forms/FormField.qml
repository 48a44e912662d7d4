import QtQuick
import QtQuick.Templates as T
import Quillmark.Toolkit
import Quillmark.Viewer

// A form field that is being filled in, exactly where it stands on the page. Its units are the page's.
FocusScope {
    id: control

    required property DocumentFormField field
    readonly property string family: "Arial" // as the page has it
    property real pixel: 1 // the size of a view pixel
    // Where an edge lies between two pixels, a narrower one would vanish on one side.
    readonly property real edge: activeFocus ? 3 * pixel : field.strokeThickness > 0 ? Math.max(field.strokeThickness, 2 * pixel) : 0

    // Two sheets, the upper one smaller: the edge of a single one comes out uneven between two pixels.
    Rectangle {
        anchors.fill: parent
        visible: control.field.kind !== DocumentFormField.Signature || !control.field.isOn
        color: control.activeFocus ? Theme.selection : control.field.stroke
        Rectangle {
            anchors { fill: parent; margins: control.edge }
            color: control.field.background
        }
    }

    Loader {
        anchors.fill: parent
        focus: true
        sourceComponent: [line, lines, line, tick, radio, choice, list, signature][control.field.kind]
    }

    // What moves the caret is not to scroll the page.
    Keys.onPressed: event => event.accepted = [Qt.Key_Left, Qt.Key_Up, Qt.Key_Right, Qt.Key_Down, Qt.Key_PageUp, Qt.Key_PageDown,
                                               Qt.Key_Home, Qt.Key_End].includes(event.key)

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
            readonly property string name: control.field.name // as in `PasswordBox`

            focus: true
            Keys.forwardTo: order
            Accessible.name: control.field.name
            text: control.field.text
            readOnly: control.field.isReadonly
            echoMode: control.field.kind === DocumentFormField.Password && !peek.pressed ? TextInput.Password : TextInput.Normal
            inputMethodHints: control.field.isSpellChecked ? Qt.ImhNone : Qt.ImhNoPredictiveText
            maximumLength: control.field.maxLength
            horizontalAlignment: control.field.alignment
            verticalAlignment: TextInput.AlignVCenter
            leftPadding: 2
            rightPadding: 2
            color: control.field.foreground
            selectionColor: Theme.selection
            font { family: control.family; pixelSize: control.field.fontSize; letterSpacing: control.field.characterSpacing }
            onTextEdited: control.field.type(text)
            onAccepted: control.field.leave()
            onActiveFocusChanged: activeFocus || control.field.leave()
            TextTouch { }
            Connections {
                target: control.field
                function onValueChanged() { input.text = control.field.text }
            }
            T.AbstractButton { // shows the password for as long as it is pressed
                id: peek
                anchors.right: parent.right
                visible: control.field.kind === DocumentFormField.Password && input.activeFocus && input.length > 0
                width: height
                height: parent.height
                focusPolicy: Qt.NoFocus
                Accessible.name: "Show the password"
                IconPresenter { anchors.centerIn: parent; name: "Show"; size: parent.height * 0.7; color: control.field.foreground }
            }
        }
    }
    Component {
        id: lines
        T.TextArea {
            id: area
            readonly property int most: Math.max(control.field.maxLength, control.field.text.length) // as it was when opened
            readonly property int excess: length - most

            focus: true
            Keys.forwardTo: order
            Accessible.name: control.field.name
            text: control.field.text
            readOnly: control.field.isReadonly
            wrapMode: TextEdit.Wrap
            horizontalAlignment: control.field.alignment
            padding: 2
            color: control.field.foreground
            selectionColor: Theme.selection
            font { family: control.family; pixelSize: control.field.fontSize; letterSpacing: control.field.characterSpacing }
            inputMethodHints: control.field.isSpellChecked ? Qt.ImhNone : Qt.ImhNoPredictiveText
            onExcessChanged: excess > 0 && remove(length - excess, length)
            onTextChanged: control.field.type(text)
            onActiveFocusChanged: activeFocus || control.field.leave()
            TextTouch { }
            Connections {
                target: control.field
                function onValueChanged() { area.text = control.field.text }
            }
        }
    }
    component Mark: Text {
        anchors.centerIn: parent
        visible: control.field.isOn
        color: control.field.foreground
        font.pixelSize: Math.min(control.width, control.height) * 0.8
    }
    Component {
        id: tick
        T.CheckBox {
            focus: true
            Keys.forwardTo: order
            Accessible.name: control.field.name
            checked: control.field.isOn
            enabled: !control.field.isReadonly
            onClicked: control.field.press()
            Mark { text: "✓" }
        }
    }
    Component {
        id: radio
        T.RadioButton {
            focus: true
            Keys.forwardTo: order
            Accessible.name: control.field.name
            checked: control.field.isOn
            enabled: !control.field.isReadonly
            onClicked: control.field.press()
            Mark { text: "●" }
        }
    }
    Component {
        id: signature
        T.AbstractButton {
            readonly property bool keepFocused: true

            focus: true
            Keys.forwardTo: order
            Accessible.name: control.field.name
            enabled: !control.field.isReadonly
            onClicked: control.field.press()
            Text {
                anchors.centerIn: parent
                visible: !control.field.isOn
                text: "SIGN"
                color: control.field.foreground
                font { family: control.family; pixelSize: Math.max(control.height / 2.5, 1); bold: true }
            }
        }
    }
    component Option: T.ItemDelegate {
        id: option
        required property string modelData
        property color ink: Theme.text
        property color mark: Theme.accentSoft

        width: ListView.view.width
        height: font.pixelSize * 1.6
        text: modelData
        contentItem: Text {
            leftPadding: 4
            text: option.text
            color: option.ink
            verticalAlignment: Text.AlignVCenter
            font: option.font
        }
        background: Rectangle { color: option.checked ? option.mark : "transparent" }
    }

    // qmllint disable unqualified
    Component {
        id: list
        ListView {
            focus: true
            Keys.forwardTo: order
            Accessible.role: Accessible.List
            Accessible.name: control.field.name
            Keys.onUpPressed: control.field.chooseBeside(-1)
            Keys.onDownPressed: control.field.chooseBeside(1)
            topMargin: 2
            bottomMargin: 2
            clip: true
            boundsBehavior: Flickable.StopAtBounds
            highlightMoveDuration: 0
            model: control.field.options
            currentIndex: height > 0 ? control.field.options.indexOf(control.field.text) : -1
            delegate: Option {
                height: font.pixelSize * 1.15 // as the page has it
                checked: control.field.selected.includes(modelData)
                ink: control.field.foreground
                mark: Theme.selectedText
                font { family: control.family; pixelSize: control.field.fontSize }
                onClicked: control.field.choose(modelData)
            }
        }
    }
    Component {
        id: choice
        T.ComboBox {
            id: box
            property real zoom: 1 // of the page when the options were shown, which lie over the whole window

            focus: true
            Keys.forwardTo: order
            Accessible.name: control.field.name
            enabled: !control.field.isReadonly
            model: control.field.options
            currentIndex: control.field.options.indexOf(control.field.text)
            Accessible.description: control.field.text
            onActivated: control.field.choose(currentText)
            Connections {
                target: control.field
                function onOpened() { box.popup.open() }
            }
            contentItem: Text {
                leftPadding: 2
                text: control.field.text
                color: control.field.foreground
                verticalAlignment: Text.AlignVCenter
                font { family: control.family; pixelSize: control.field.fontSize }
            }
            delegate: Option {
                required property int index
                checked: box.highlightedIndex === index
                font { family: control.family; pixelSize: control.field.fontSize * box.zoom }
            }
            popup: T.Popup {
                y: box.height
                width: box.width * box.zoom
                padding: 1
                implicitHeight: Math.min(contentItem.implicitHeight, 8 * 1.6 * control.field.fontSize * box.zoom) + 2
                onAboutToShow: box.zoom = box.mapToItem(null, Qt.rect(0, 0, 1, 1)).width
                contentItem: ListView {
                    implicitHeight: contentHeight
                    clip: true
                    model: box.delegateModel
                    currentIndex: box.highlightedIndex
                    Component.onDestruction: model = null // as in `Choice`
                }
                background: Rectangle { color: Theme.raised; border.color: Theme.outline }
            }
        }
    }
    // qmllint enable unqualified
}
