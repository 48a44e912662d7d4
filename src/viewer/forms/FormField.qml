import QtQuick
import QtQuick.Templates as T
import Quillmark.Toolkit
import Quillmark.Viewer

// Control for a form field, placed exactly over it. All sizes are in page units. Most controls are transparent, because
// the page itself shows the values. A list always covers the page. Other fields cover it while the user edits them,
// until the page shows the new value.
FocusScope {
    id: control

    required property DocumentFormField field
    readonly property string family: "Arial" // same font as on the page
    property real pixel: 1 // local units per device-independent pixel
    property bool isNight: false // the page is shown with inverted colors
    readonly property bool isToggle: field.kind === DocumentFormField.CheckBox || field.kind === DocumentFormField.RadioButton
    readonly property bool isButton: isToggle || field.kind === DocumentFormField.Signature
    // Whether Page Up, Page Down, Home and End move the caret or the selected option.
    readonly property bool usesPageKeys: !isButton
    readonly property bool isList: field.kind === DocumentFormField.List && !field.isReadonly
    readonly property bool coversPage: isList || field.isOpen && !isToggle && !field.isOn
    readonly property bool isMenu: field.kind === DocumentFormField.ComboBox && !field.isEditable
    // Touches pass through unfocused fields, so that fingers can scroll a page that is full of them. Buttons and closed
    // menus never handle touches themselves. The viewer does, because it can undo a tap of the palm.
    readonly property bool letsTouchThrough: !isList && (isButton || isMenu || !activeFocus)
    // Width of the border on the page that the control leaves uncovered.
    readonly property real visibleBorder: isList || field.isReadonly ? field.strokeThickness : 0
    readonly property color ink: coversPage ? shown(field.foreground) : "transparent"

    function shown(color) { return isNight ? Qt.rgba(1 - color.r, 1 - color.g, 1 - color.b, color.a) : color }

    onActiveFocusChanged: activeFocus ? field.enter() : field.leave()

    Rectangle {
        anchors { fill: parent; margins: control.visibleBorder }
        visible: control.coversPage
        color: control.shown(control.field.isReadonly ? Theme.paper : control.field.background)
    }

    Loader {
        anchors { fill: parent; margins: control.visibleBorder }
        focus: true
        sourceComponent: [line, lines, line, checkBox, radio, comboBox, list, signature][control.field.kind]
    }

    Rectangle {
        anchors.fill: parent
        visible: control.activeFocus && !control.field.isReadonly
        color: "transparent"
        border { width: 2 * control.pixel; color: Theme.selection }
    }

    // Keys that a field uses must not scroll the page, and Delete must not delete what is selected there.
    Keys.onPressed: event => {
        const fieldKeys = [Qt.Key_Left, Qt.Key_Up, Qt.Key_Right, Qt.Key_Down, Qt.Key_Delete, Qt.Key_Backspace]
        const pageKeys = [Qt.Key_PageUp, Qt.Key_PageDown, Qt.Key_Home, Qt.Key_End]
        event.accepted = fieldKeys.includes(event.key) || usesPageKeys && pageKeys.includes(event.key)
    }

    // The focused control forwards its keys to this item, so that Tab follows the order of the form instead of Qt's
    // focus chain.
    Item {
        id: order
        Keys.onTabPressed: control.field.moveOn(1)
        Keys.onBacktabPressed: control.field.moveOn(-1)
    }

    // qmllint disable unqualified
    Component {
        id: line
        FormLine {
            id: input
            field: control.field
            ink: control.ink
            pixel: control.pixel
            Keys.forwardTo: order
            readOnly: control.field.isReadonly
            echoMode: control.field.kind === DocumentFormField.Password && !peek.pressed ? TextInput.Password : TextInput.Normal
            inputMethodHints: control.field.isSpellChecked ? Qt.ImhNone : Qt.ImhNoPredictiveText
            onTextEdited: control.field.type(text)
            onAccepted: control.field.leave()
            T.AbstractButton { // shows the password for as long as it is pressed
                id: peek
                anchors.right: parent.right
                visible: control.field.kind === DocumentFormField.Password && input.activeFocus && input.length > 0
                width: height
                height: parent.height
                focusPolicy: Qt.NoFocus
                Accessible.name: "Show password"
                IconPresenter {
                    anchors.centerIn: parent
                    name: "Show"
                    size: parent.height * 0.7
                    color: control.ink
                    renderType: Text.QtRendering
                }
            }
        }
    }
    Component {
        id: lines
        Flickable { // scrolls so that the caret stays visible
            clip: true
            interactive: contentHeight > height
            boundsBehavior: Flickable.StopAtBounds
            T.TextArea.flickable: T.TextArea {
                id: area
                function excess() { return length - control.field.maxLength }
                function removeExcess() { control.field.remove(textDocument, cursorPosition - excess(), cursorPosition) }
                function show(value) {
                    const distanceToEnd = length - cursorPosition
                    text = value
                    cursorPosition = length - distanceToEnd
                }
                function isText(press) {
                    return !readOnly && !(press.modifiers & Qt.ControlModifier) && /[\r -~\xa0-\uffff]/.test(press.text)
                }
                function isByTab() { return focusReason === Qt.TabFocusReason || focusReason === Qt.BacktabFocusReason }

                focus: true
                Keys.forwardTo: order
                // Ignores characters typed beyond the maximum length. `removeExcess` is only for pasted text, because
                // Qt cannot undo a typed character together with its removal.
                Keys.onPressed: event => event.accepted = excess() >= 0 && selectedText === "" && isText(event)
                Accessible.name: control.field.name
                readOnly: control.field.isReadonly
                wrapMode: TextEdit.Wrap
                horizontalAlignment: control.field.alignment
                padding: 2
                implicitHeight: contentHeight + 2 * padding // otherwise Qt 6.8 does not scroll to the last line
                color: control.ink
                cursorDelegate: Caret { color: control.ink; visible: area.cursorVisible }
                selectionColor: Theme.selection
                font { family: control.family; pixelSize: control.field.fontSize; letterSpacing: control.field.characterSpacing }
                inputMethodHints: control.field.isSpellChecked ? Qt.ImhNone : Qt.ImhNoPredictiveText
                onTextChanged: {
                    excess() > 0 ? removeExcess() : control.field.type(text)
                    control.field.canRedo = canRedo // Qt calls `onCanRedoChanged` before `onTextChanged`
                }
                Component.onCompleted: show(control.field.text)
                onActiveFocusChanged: activeFocus && isByTab() && selectAll()
                TextTouch { }
                Connections {
                    target: control.field
                    function onValueChanged() { area.text === control.field.text || area.show(control.field.text) }
                }
            }
        }
    }
    Component {
        id: checkBox
        T.CheckBox {
            focus: true
            Keys.forwardTo: order
            Accessible.name: control.field.name
            checked: control.field.isOn
            enabled: !control.field.isReadonly
            onClicked: control.field.press()
        }
    }
    Component {
        id: radio
        T.RadioButton {
            focus: true
            Keys.forwardTo: order
            Accessible.name: control.field.name
            Accessible.description: control.field.optionName
            checked: control.field.isOn
            enabled: !control.field.isReadonly
            onClicked: control.field.press()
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
                visible: control.coversPage
                text: "SIGN"
                color: control.ink
                font { family: control.family; pixelSize: Math.max(control.height / 2.5, 1); bold: true }
            }
        }
    }
    component Option: T.ItemDelegate {
        id: option
        required property string modelData
        property color ink: Theme.text
        property color mark: Theme.accentSoft
        property real frame: 0 // border width of the focused option

        width: ListView.view.width
        text: modelData
        contentItem: Text {
            leftPadding: 4
            text: option.text
            textFormat: Text.PlainText // untrusted text from the file
            color: option.ink
            verticalAlignment: Text.AlignVCenter
            font: option.font
        }
        background: Rectangle {
            color: option.checked ? option.mark : "transparent"
            border { width: option.frame; color: Theme.selection }
        }
    }

    // qmllint disable unqualified
    Component {
        id: list
        ListView {
            id: rows
            focus: true
            Keys.forwardTo: order
            Accessible.role: Accessible.List
            Accessible.name: control.field.name
            Keys.onUpPressed: control.field.moveTo(currentIndex - 1)
            Keys.onDownPressed: control.field.moveTo(currentIndex + 1)
            Keys.onSpacePressed: control.field.choose(control.field.options[currentIndex])
            Keys.onDeletePressed: control.field.chooseNone()
            topMargin: 1
            bottomMargin: 1
            clip: true
            interactive: contentHeight > height
            boundsBehavior: Flickable.StopAtBounds
            highlightMoveDuration: 0
            model: control.field.options
            currentIndex: height > 0 ? control.field.current : -1
            Component.onDestruction: model = null // Qt crashes if a screen reader accesses half-destroyed rows
            ReadOut {
                readonly property string option: control.field.options[rows.currentIndex] ?? ""
                readonly property int chosen: control.field.selected.length
                active: rows.activeFocus
                cause: chosen
                text: (control.field.selected.includes(option) ? "selected " : "not selected ") + option
            }
            delegate: Option {
                height: font.pixelSize * 1.15 // same row height as on the page
                checked: control.field.selected.includes(modelData)
                ink: control.ink
                mark: control.coversPage ? control.shown(Theme.selectedOption) : "transparent"
                frame: control.activeFocus && ListView.isCurrentItem ? 2 * control.pixel : 0
                font { family: control.family; pixelSize: control.field.fontSize }
                onPressed: ListView.view.forceActiveFocus(Qt.MouseFocusReason)
                onClicked: control.field.choose(modelData)
            }
        }
    }
    Component {
        id: comboBox
        T.ComboBox {
            id: box
            // A square directly below the field, with sides of one page unit, in window coordinates. Its width is the
            // zoom factor for the popup, because Qt does not scale popups with the page. Updated when the popup opens.
            property rect unitBelow: Qt.rect(0, 0, 1, 1)
            readonly property real zoom: unitBelow.width
            readonly property real lineHeight: Math.max(1.6 * control.field.fontSize * zoom, Theme.control)

            focus: true
            Keys.forwardTo: order
            Accessible.name: control.field.name
            enabled: !control.field.isReadonly
            model: control.field.options
            currentIndex: control.field.options.indexOf(control.field.text)
            Accessible.description: control.field.text
            onActivated: control.field.choose(currentText)
            Keys.onDeletePressed: editable || control.field.chooseNone()
            Connections {
                target: control.field
                function onOpened() { box.popup.open() }
                function onClosed() { box.popup.close() } // an open popup would receive the first stroke of the pen
            }
            ReadOut {
                active: box.activeFocus && (box.popup.visible || box.editable || !isNameAnnounced)
                text: box.popup.visible ? box.textAt(box.highlightedIndex) : box.currentText
            }
            // Opens the options with a delay after a touch, because the palm may touch the screen just before the pen.
            Timer { id: opening; interval: 300; onTriggered: box.activeFocus && box.popup.open() }
            editable: control.field.isEditable
            contentItem: FormLine {
                field: control.field
                ink: control.ink
                pixel: control.pixel
                enabled: box.editable
                Accessible.ignored: !enabled
                onReleased: opening.running || box.popup.open() // offers the options to users who cannot type a text
                TapHandler { acceptedDevices: PointerDevice.TouchScreen; onTapped: opening.start() }
                onTextChanged: activeFocus && control.field.type(text) // for text that the combo box has completed
                onTextEdited: control.field.type(text) // an input method may commit its text after the focus is lost
                onDisplayTextChanged: box.popup.close() // an open popup blocks shortcuts such as Ctrl+S
            }
            delegate: Option {
                required property int index
                height: box.lineHeight
                checked: box.highlightedIndex === index
                font { family: control.family; pixelSize: Math.max(control.field.fontSize * box.zoom, Theme.body) }
            }
            popup: T.Popup {
                // Opens upward if there is no room below. Qt's own placement would treat the popup's height as page
                // units.
                y: box.unitBelow.y + height > box.Window.height ? -height / box.zoom : box.height
                width: box.width * box.zoom
                padding: 1
                closePolicy: T.Popup.CloseOnEscape | T.Popup.CloseOnReleaseOutsideParent // not closed by a resting palm
                // The half row indicates that there are more options.
                implicitHeight: Math.min(contentItem.implicitHeight, 6.5 * box.lineHeight) + 2
                onAboutToShow: box.unitBelow = box.mapToItem(null, Qt.rect(0, box.height, 1, 1))
                contentItem: ListView {
                    implicitHeight: contentHeight
                    clip: true
                    model: box.delegateModel
                    currentIndex: box.highlightedIndex
                    Component.onDestruction: model = null // Qt crashes if a screen reader accesses half-destroyed rows
                }
                background: Rectangle { color: Theme.raised; border.color: Theme.outline }
            }
        }
    }
    // qmllint enable unqualified
}
