import QtQuick
import QtQuick.Templates as T
import Quillmark.Toolkit

// Base of dialogs: a message or a form in the center of the window. The rest of the window is dimmed and blocked.
Item {
    id: dialog

    property string title
    property string about // subject of the dialog, such as a file name
    property string message
    default property alias body: content.data
    property alias buttons: buttonRow.data // on the right; the main action must be the last one
    property alias asides: asideRow.data   // on the left, for buttons that do not close the dialog
    property alias picture: pictureRoom.data // on the left of the form, or above it in a narrow or portrait window
    readonly property bool hasPicture: pictureRoom.children.length > 0
    // The width is 0 at first, which must not count as narrow.
    readonly property bool isPictureAbove: hasPicture && (height > width || (width > 0 && width < 600))
    readonly property bool isPictureBeside: hasPicture && !isPictureAbove

    // Scrolls to rows that were added at the end, so that one and a half of them are visible. The partly visible row
    // indicates that there are more.
    function showBeginningOf(rows: Item) {
        content.forceLayout()
        column.forceLayout()
        page.contentY = Math.max(page.contentY, rows.mapToItem(column, 0, 1.5 * Theme.control).y - page.height)
    }

    Accessible.role: Accessible.Dialog
    Accessible.name: title
    Accessible.description: message

    Form { } // Enter runs the button with `FormSubmit`

    Rectangle {
        anchors.fill: parent
        color: Theme.scrim
        // Blocks pointer events for the items behind the dialog.
        MouseArea { anchors.fill: parent; hoverEnabled: true; onWheel: wheel => wheel.accepted = true }
    }

    Surface {
        id: sheet
        readonly property real formHeight: column.implicitHeight + foot.height + 2 * Theme.wide
        anchors.centerIn: parent
        width: Math.min(dialog.isPictureBeside ? 1000 : dialog.isPictureAbove ? 560 : 440, dialog.width - 2 * Theme.margin)
        height: Math.min(dialog.isPictureBeside ? 800 : dialog.isPictureAbove ? 1100 : formHeight, dialog.height - 2 * Theme.gap)
        elevation: 3

        Item {
            id: pictureRoom
            width: dialog.isPictureBeside ? sheet.width - Math.min(400, 0.55 * sheet.width) : sheet.width
            height: dialog.isPictureBeside ? sheet.height : Math.max(0.4 * sheet.height, sheet.height - sheet.formHeight)
        }
        Flickable { // scrolls if the window is too low, while the buttons stay visible
            id: page
            anchors {
                fill: parent
                leftMargin: dialog.isPictureBeside ? pictureRoom.width : 0
                topMargin: Theme.wide + (dialog.isPictureAbove ? pictureRoom.height : 0)
                bottomMargin: Theme.wide + foot.height
            }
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
                // Aligns the text of rows with the title.
                Column { id: content; x: -Theme.inset; width: parent.width + 2 * Theme.inset }
            }
        }
        Item {
            id: foot
            anchors { left: page.left; right: page.right; bottom: parent.bottom; margins: Theme.wide }
            height: visible ? Theme.margin + Theme.gap + Theme.control : 0
            visible: buttonRow.children.length + asideRow.children.length > 0

            Row { id: asideRow; x: -Theme.inset; anchors.bottom: parent.bottom }
            Row { id: buttonRow; anchors { right: parent.right; bottom: parent.bottom } spacing: Theme.gap }
        }
    }
}
