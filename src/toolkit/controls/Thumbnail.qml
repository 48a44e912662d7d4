import QtQuick
import QtQuick.Templates as T
import Quillmark.Toolkit

// Thumbnail of a page or document, with its number or name below. Fills the available space, but keeps the aspect ratio
// of the page.
T.ItemDelegate {
    id: control

    property Component picture: null
    property size paper: Qt.size(210, 297)
    property int pageRotation: 0             // degrees, clockwise
    property string detail
    property bool first: false         // shows the text in bold, for the current page or the first page of a file
    property bool choosing: false      // a tap selects the item instead of opening it
    property bool atLeft: false        // aligns the image with the left edge of the text below, instead of centering it
    property bool isDragged: false        // the item is being dragged, so only a faint image stays here
    default property alias ending: end.data // button for more actions, shown while hovered or selected

    readonly property real textHeight: text === "" ? -Theme.gap
                                  : detail === "" ? Theme.caption + Theme.tight
                                                  : 2 * Theme.body + Theme.caption + 3 * Theme.tight // name on two lines, and details
    readonly property bool isSideways: pageRotation % 180 !== 0
    readonly property size availableSize: Qt.size(width - 2 * padding, height - textHeight - Theme.gap - 2 * padding)
    readonly property real upright: Math.min(availableSize.width / paper.width, availableSize.height / paper.height)
    readonly property real sideways: Math.min(availableSize.width / paper.height, availableSize.height / paper.width)
    // Rotation must not enlarge the page.
    readonly property real pageScale: isSideways ? Math.min(sideways, upright) : upright
    readonly property size sheet: Qt.size(Math.round((isSideways ? paper.height : paper.width) * pageScale),
                                          Math.round((isSideways ? paper.width : paper.height) * pageScale))

    property size frame: sheet         // smaller if the image has another aspect ratio than `paper`

    implicitWidth: 160
    implicitHeight: 175
    padding: Theme.gap
    opacity: DisabledLook.opacity
    hoverEnabled: true

    contentItem: Item {
        Item {
            anchors { bottom: parent.bottom; bottomMargin: control.textHeight + Theme.gap }
            x: control.atLeft ? 0 : Math.round((parent.width - width) / 2)
            width: control.frame.width
            height: control.frame.height
            opacity: control.isDragged ? 0.15 : 1

            SheetShadow { anchors.fill: parent; visible: !control.isDragged; elevation: 0.6; color: Theme.shade }
            Rectangle {
                anchors.fill: parent
                color: Theme.paper
                border { width: control.checked && !control.isDragged ? 0 : 1; color: Theme.line }
            }
            Loader { // the image of the page, inside the border
                anchors { centerIn: parent; alignWhenCentered: false } // otherwise a rotated image is half a pixel off
                width: (control.isSideways ? control.sheet.height : control.sheet.width) - 2
                height: (control.isSideways ? control.sheet.width : control.sheet.height) - 2
                rotation: control.pageRotation
                sourceComponent: control.picture
                clip: true
            }
            Rectangle { // border of a selected item
                anchors { fill: parent; margins: -2 }
                visible: control.checked && !control.isDragged
                color: "transparent"
                radius: 2
                border { width: 2; color: Theme.accent }
            }
            Rectangle { // check box, with the same check mark as in lists
                anchors { left: parent.left; top: parent.top; margins: Theme.gap - 2 }
                visible: control.choosing && !control.isDragged && (control.checked || control.hovered)
                width: 22
                height: 22
                radius: 6
                color: control.checked ? Theme.accent : Theme.raised
                border { width: control.checked ? 0 : 2; color: Theme.outline }
                IconPresenter { anchors.centerIn: parent; visible: control.checked; name: "Done"; size: 16; color: Theme.accentInk }
            }
        }
        Column {
            anchors.bottom: parent.bottom
            width: parent.width
            height: control.textHeight

            Label {
                width: parent.width
                height: control.detail === "" ? parent.height : implicitHeight
                text: control.text
                wrapMode: control.detail === "" ? Text.NoWrap : Text.Wrap
                maximumLineCount: 2
                elide: control.detail === "" ? Text.ElideMiddle : Text.ElideRight // a page number at the end stays visible
                color: control.isDragged ? Theme.textMuted : control.checked ? Theme.accentSoftInk : Theme.text
                font {
                    pixelSize: control.detail === "" ? Theme.caption : Theme.body
                    weight: control.checked || control.first ? Font.DemiBold : Font.Normal
                }
                horizontalAlignment: Text.AlignHCenter
            }
            Label {
                width: parent.width
                height: Theme.caption + Theme.tight
                visible: text !== ""
                text: control.detail
                elide: Text.ElideMiddle // both ends matter, as in "customer/year"
                muted: true
                font.pixelSize: Theme.caption
                horizontalAlignment: Text.AlignHCenter
            }
        }
    }

    Item {
        x: (control.width + control.frame.width) / 2 - width - Theme.tight
        y: control.height - control.padding - control.textHeight - Theme.gap - control.frame.height + Theme.tight
        z: 1
        visible: end.children.length > 0 && !control.isDragged && (control.hovered || control.checked)
        width: end.width
        height: end.height
        Rectangle { // smaller than the button, to cover less of the page
            anchors { fill: parent; margins: Theme.gap }
            radius: Theme.radius
            color: Qt.alpha(Theme.raised, 0.9)
        }
        Row { id: end }
    }

    background: Rectangle {
        radius: Theme.radius
        color: control.checked && !control.isDragged ? Theme.accentSoft : "transparent"

        Rectangle {
            anchors.fill: parent
            radius: parent.radius
            color: control.down ? Theme.pressed : control.hovered ? Theme.hover : "transparent"
        }
        FocusRing { anchors.margins: 0; visible: control.visualFocus } // drawn inside; a list would clip an outer ring
    }
}
