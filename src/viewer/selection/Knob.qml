import QtQuick
import Quillmark.Toolkit
import Quillmark.Viewer

// A round handle on a page, as large at every zoom.
Disc {
    property point place
    property real pixel: 1 // the size of a view pixel
    property real size: 12

    x: place.x - width / 2
    y: place.y - height / 2
    width: size * pixel
    height: width
    color: Theme.paper
    edge: 2 * pixel
    edgeColor: color === Theme.paper ? Theme.selection : Theme.paper
}
