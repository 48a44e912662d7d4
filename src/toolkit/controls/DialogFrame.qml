import QtQuick
import QtQuick.Templates as T
import Quillmark.Toolkit

// A question or a form in the middle of the window; what lies behind it is dimmed and does not react.
Item {
    id: dialog

    property string title
    property string about // what it concerns, when the title does not say it
    property string message
    default property alias body: content.data
    property alias buttons: buttonRow.data // the way on comes last, at the right
    property alias asides: asideRow.data   // at the left of them: what changes the answer and leaves the dialog open

    Accessible.role: Accessible.Dialog
    Accessible.name: title
    Accessible.description: message

    Form { } // Enter runs the button with `FormSubmit`

    Rectangle {
        anchors.fill: parent
        color: Theme.scrim
        // Keeps the pointer from what lies behind.
        MouseArea { anchors.fill: parent; hoverEnabled: true; onWheel: wheel => wheel.accepted = true }
    }

    Surface {
        anchors.centerIn: parent
        width: Math.min(440, dialog.width - 2 * Theme.margin)
        height: Math.min(column.implicitHeight + foot.height + 2 * Theme.wide, dialog.height - 2 * Theme.gap)
        elevation: 3

        Flickable { // where the window is too low for all, the buttons stay in sight
            id: page
            anchors { fill: parent; topMargin: Theme.wide; bottomMargin: Theme.wide + foot.height }
            contentWidth: width
            contentHeight: column.implicitHeight
            interactive: contentHeight > height
            clip: interactive
            boundsBehavior: Flickable.StopAtBounds
            T.ScrollBar.vertical: ScrollBar { }

            Column {
                id: column
                x: Theme.wide
                width: page.width - 2 * x
                spacing: Theme.margin

                Label {
                    width: parent.width
                    visible: text !== ""
                    text: dialog.about
                    muted: true
                    font { pixelSize: Theme.caption; weight: Font.DemiBold }
                    bottomPadding: -Theme.gap
                    elide: Text.ElideMiddle
                }
                Label {
                    width: parent.width
                    text: dialog.title
                    font { pixelSize: Theme.headline; weight: Font.DemiBold }
                    wrapMode: Text.Wrap
                }
                Paragraph { width: parent.width; visible: text !== ""; text: dialog.message }
                Column { id: content; x: -Theme.inset; width: parent.width + 2 * Theme.inset } // rows align with the title by their words
            }
        }
        Item {
            id: foot
            anchors { left: parent.left; right: parent.right; bottom: parent.bottom; margins: Theme.wide }
            height: visible ? Theme.margin + Theme.gap + Theme.control : 0
            visible: buttonRow.children.length + asideRow.children.length > 0

            Row { id: asideRow; x: -Theme.inset; anchors.bottom: parent.bottom }
            Row { id: buttonRow; anchors { right: parent.right; bottom: parent.bottom } spacing: Theme.gap }
        }
    }
}
