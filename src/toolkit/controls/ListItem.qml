import QtQuick
import QtQuick.Layouts
import QtQuick.Templates as T
import Quillmark.Toolkit

// A list row: an icon or image, one or two lines of text, and at the end optional controls such as a value or a button.
// `checked` marks the current row.
T.ItemDelegate {
    id: control

    // Runs when the row is pressed. The row is disabled while the command cannot run.
    property alias command: runner.command
    property alias commandParameter: runner.parameter
    property string detail
    property bool styled: false // the text contains markup such as <b>
    property Component picture: null
    property bool within: false // for a folder or document: it contains the selected item
    default property alias ending: end.data
    property real lineWidth: 0 // width that is available for the text
    property color ink: checked ? Theme.accentSoftInk : Theme.text

    implicitWidth: 264
    implicitHeight: Math.max(Theme.control, implicitContentHeight + 2 * Theme.gap)
    leftPadding: Theme.inset
    rightPadding: end.width + Theme.gap
    enabled: runner.canExecute
    opacity: DisabledLook.opacity
    focusPolicy: ListView.view ? Qt.NoFocus : Qt.TabFocus // ListView moves the focus between its rows
    onClicked: runner.execute()

    Row {
        id: end
        anchors { right: parent.right; rightMargin: Theme.tight; verticalCenter: parent.verticalCenter }
    }

    ButtonCommand { id: runner }

    contentItem: RowLayout {
        spacing: Theme.inset

        IconPresenter { visible: name !== ""; name: control.icon.name; color: control.ink }
        Loader { visible: sourceComponent !== null; sourceComponent: control.picture }
        Column { // not a layout, because that would keep wrapped text on a single line
            Layout.fillWidth: true
            spacing: Theme.hair
            onWidthChanged: control.lineWidth = width
            Label {
                width: parent.width
                text: control.text
                textFormat: control.styled ? Text.StyledText : Text.PlainText
                color: control.ink
                font.weight: (control.checked || control.within) && !control.styled ? Font.DemiBold : Font.Normal
                wrapMode: Text.Wrap
                maximumLineCount: 2
                elide: Text.ElideRight
            }
            Label { width: parent.width; visible: text !== ""; text: control.detail; muted: true; font.pixelSize: Theme.caption }
        }
    }

    background: Rectangle {
        radius: Theme.radius
        color: control.checked ? Theme.accentSoft : control.within ? Theme.hover : "transparent"

        Rectangle {
            anchors.fill: parent
            radius: parent.radius
            color: control.down ? Theme.pressed : control.hovered ? Theme.hover : "transparent"
        }
        FocusRing { anchors.margins: 0; visible: control.visualFocus } // drawn inside; a list would clip an outer ring
    }
}
