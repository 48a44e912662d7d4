import QtQuick
import Quillmark.Toolkit

// A round handle on a page, as large at every zoom.
Rectangle {
    property point place
    property real pixel: 1 // the size of a view pixel
    property real size: 12

    x: place.x - width / 2
    y: place.y - height / 2
    width: size * pixel
    height: width
    radius: width / 2
    color: Theme.paper
    border { width: 2 * pixel; color: color === Theme.paper ? Theme.selection : Theme.paper }
}
