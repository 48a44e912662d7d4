import QtQuick
import QtQuick.Layouts
import QtQuick.Templates as T
import Quillmark.Toolkit

// A row of a list: icon or picture, one or two lines, and at the end what belongs to the row (a value, a button).
// Checked is the one shown now.
T.ItemDelegate {
    id: control

    // Runs when pressed; while it cannot, neither can the button.
    property alias command: runner.command
    property alias commandParameter: runner.parameter
    property string detail
    property bool styled: false // parts of the text are marked, as by <b>
    property Component picture: null
    property bool within: false // the way to what is chosen leads through this row
    default property alias ending: end.data
    property real lineWidth: 0 // that a text gets here
    property color ink: checked ? Theme.accentSoftInk : Theme.text

    implicitWidth: 264
    implicitHeight: Math.max(Theme.control, implicitContentHeight + 2 * Theme.gap)
    leftPadding: Theme.inset
    rightPadding: end.width + Theme.gap
    enabled: runner.canExecute
    opacity: Look.opacity
    focusPolicy: ListView.view ? Qt.NoFocus : Qt.TabFocus // a list leads to its rows by itself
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
        Column { // a layout would hold a text to the one line that it had at first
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
        FocusRing { anchors.margins: 0; visible: control.visualFocus } // all of it, also at the edge of a list
    }
}
