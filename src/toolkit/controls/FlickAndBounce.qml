import QtQuick
import Quillmark.Toolkit

FlickAndBouncePanel {
    id: panel

    transform: Translate { x: panel.offset.x; y: panel.offset.y }
}
