import QtQuick
import QtQuick.Layouts
import QtQuick.Templates as T
import Quillmark.Toolkit

// A button with a text. `primary` marks the main action, of which a panel or dialog has at most one.
T.Button {
    id: control

    // Runs when the button is pressed. The button is disabled while the command cannot run.
    property alias command: runner.command
    property alias commandParameter: runner.parameter
    property bool primary: false
    property bool dangerous: false
    property bool quiet: false // for use among icon buttons: has no border, but can be checked
    readonly property color ink: primary ? (dangerous ? Theme.dangerInk : Theme.accentInk)
                                         : dangerous ? Theme.danger : checked ? Theme.accentSoftInk : Theme.text

    implicitWidth: Math.max(88, implicitContentWidth + leftPadding + rightPadding)
    implicitHeight: Theme.control
    leftPadding: Theme.margin
    rightPadding: Theme.margin
    enabled: runner.canExecute
    opacity: DisabledLook.opacity
    onClicked: runner.execute()

    ButtonCommand { id: runner }

    contentItem: RowLayout {
        spacing: Theme.gap
        Item { Layout.fillWidth: true }
        IconPresenter { visible: name !== ""; name: control.icon.name; size: Theme.iconSmall; color: control.ink }
        Label { visible: text !== ""; text: control.text; color: control.ink; font.weight: Font.Medium }
        Item { Layout.fillWidth: true }
    }

    background: Rectangle {
        radius: Theme.radius
        color: !control.primary ? (control.checked ? Theme.accentSoft : "transparent") : control.dangerous ? Theme.danger : Theme.accent
        border { width: control.primary || control.quiet ? 0 : 1; color: Theme.outline }

        Rectangle {
            anchors.fill: parent
            radius: parent.radius
            color: control.down ? Theme.pressed : control.hovered ? Theme.hover : "transparent"
        }
        FocusRing { visible: control.visualFocus; anchors.margins: -4; radius: Theme.radius + 4 }
    }
}
