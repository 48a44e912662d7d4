import QtQuick
import Quillmark.Toolkit

// What hangs on the finger while pages move: up to three sheets and how many they are.
Item {
    id: pile

    property int count: 1
    property Component picture: null // the page that was taken hold of, on top

    component Sheet: Item {
        id: sheet
        property int depth: 6

        anchors.fill: parent

        Repeater {
            model: sheet.depth
            Rectangle {
                required property int index
                readonly property real reach: Math.pow(index, 1.5) / 3
                anchors { fill: parent; margins: -reach; topMargin: 6 - reach; bottomMargin: -6 - reach }
                radius: reach
                color: Theme.shade
            }
        }
        Rectangle { anchors.fill: parent; color: Theme.paper; antialiasing: true; border { width: 1; color: Theme.line } }
    }

    implicitWidth: 113
    implicitHeight: 160

    Sheet { visible: pile.count > 2; rotation: -3 }
    Sheet { visible: pile.count > 1; rotation: 4 }
    Sheet {
        depth: 16
        Loader { anchors.fill: parent; clip: true; sourceComponent: pile.picture }
    }
    Rectangle {
        anchors { horizontalCenter: parent.right; verticalCenter: parent.top }
        visible: pile.count > 1
        width: Math.max(height, number.implicitWidth + Theme.margin)
        height: 28
        radius: 14
        color: Theme.accent
        Label { id: number; anchors.centerIn: parent; text: pile.count; color: Theme.accentInk; font.weight: Font.DemiBold }
    }
}
