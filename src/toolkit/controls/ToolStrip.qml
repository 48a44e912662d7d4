import QtQuick
import Quillmark.Toolkit

// Actions side by side on a sheet of their own: for what is chosen, for moving through pages. Groups are parted by `Gap`.
Surface {
    id: strip

    default property alias actions: row.data

    component Gap: Item {
        implicitWidth: 9
        implicitHeight: Theme.control
        Separator { standing: true; x: 4; anchors.verticalCenter: parent?.verticalCenter }
    }

    implicitWidth: row.width + 2 * Theme.tight
    implicitHeight: Theme.control + 2 * Theme.tight

    Row { id: row; x: Theme.tight; anchors.verticalCenter: parent.verticalCenter }
}
