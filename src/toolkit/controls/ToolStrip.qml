import QtQuick
import Quillmark.Toolkit

// A toolbar on a background of its own, for example for the selection or for page navigation.
Surface {
    default property alias actions: row.data

    implicitWidth: row.width + 2 * Theme.tight
    implicitHeight: Theme.control + 2 * Theme.tight

    Row { id: row; x: Theme.tight; anchors.verticalCenter: parent.verticalCenter }
}
