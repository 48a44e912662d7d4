import QtQuick
import Quillmark.Toolkit
import Quillmark.Viewer

// A round handle on a page. Its size on the screen does not depend on the zoom.
Disc {
    property point place
    property real pixel: 1 // local units per device-independent pixel
    property real size: 12
    property color fill: Theme.paper

    x: place.x - width / 2
    y: place.y - height / 2
    width: size * pixel
    height: width
    color: fill
    edge: 2 * pixel
    edgeColor: fill === Theme.paper ? Theme.selection : Theme.paper
}
