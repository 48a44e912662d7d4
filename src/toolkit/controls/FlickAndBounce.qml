import QtQuick
import Quillmark.Toolkit

FlickAndBouncePanel {
    id: panel

    transform: Translate { x: Math.round(panel.offset.x); y: Math.round(panel.offset.y) } // rounded to avoid blurring
}
