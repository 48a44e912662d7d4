import QtQuick
import Quillmark.Toolkit

// A toolbar on a background of its own, for example for the selection or for page navigation. `Gap` separates groups of
// buttons.
Surface {
    id: strip

    default property alias actions: row.data

    component Gap: Item {
        implicitWidth: 9
        implicitHeight: Theme.control
        Separator { isVertical: true; x: 4; anchors.verticalCenter: parent?.verticalCenter }
    }

    implicitWidth: row.width + 2 * Theme.tight
    implicitHeight: Theme.control + 2 * Theme.tight

    Row { id: row; x: Theme.tight; anchors.verticalCenter: parent.verticalCenter }
}
