import QtQuick
import Quillmark.Toolkit
import Quillmark.Views

// What lies on the desk before anything was opened: a sheet of paper that somebody has begun to write on.
Item {
    implicitWidth: 240
    implicitHeight: 340

    SheetShadow { anchors.fill: parent; elevation: 0.6; radius: 2; color: Theme.shade }
    Rectangle { anchors.fill: parent; color: Theme.paper }
    InkWord { x: 44; y: 90 }
}
