import QtQuick
import Quillmark.Toolkit

// Shown at the pointer while pages are dragged: a stack of up to three sheets, and the number of pages.
Item {
    id: preview

    property int count: 1
    property Component picture: null // image of the page that was pressed, shown on the top sheet

    component Sheet: Item {
        property alias elevation: shadow.elevation

        anchors.fill: parent

        SheetShadow { id: shadow; anchors.fill: parent; elevation: 0.75; color: Theme.shade }
        Rectangle { anchors.fill: parent; color: Theme.paper; antialiasing: true; border { width: 1; color: Theme.line } }
    }

    implicitWidth: 113
    implicitHeight: 160

    Sheet { visible: preview.count > 2; rotation: -3 }
    Sheet { visible: preview.count > 1; rotation: 4 }
    Sheet {
        elevation: 2
        Loader { anchors.fill: parent; clip: true; sourceComponent: preview.picture }
    }
    Rectangle {
        anchors { horizontalCenter: parent.right; verticalCenter: parent.top }
        visible: preview.count > 1
        width: Math.max(height, number.implicitWidth + Theme.margin)
        height: 28
        radius: 14
        color: Theme.accent
        Label { id: number; anchors.centerIn: parent; text: preview.count; color: Theme.accentInk; font.weight: Font.DemiBold }
    }
}
