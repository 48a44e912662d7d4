import QtQuick
import QtQuick.Shapes
import Quillmark.Toolkit

// A piece of a ring around the middle of the radial menu. Angles in degrees, clockwise from the top.
Shape {
    id: sector

    property real angle: 0
    property real span: 45
    property real inner: 126
    property real outer: 162
    property color color: Theme.ringHover

    function point(radius: real, side: int): point {
        const a = (sector.angle + side * sector.span / 2 - 90) * Math.PI / 180
        return Qt.point(sector.width / 2 + radius * Math.cos(a), sector.height / 2 + radius * Math.sin(a))
    }
    width: 324
    height: 324
    containsMode: Shape.FillContains // so that it can be the mask of what reacts to the finger
    layer { enabled: true; samples: 4; smooth: true } // never switched off: under a moving pointer that ends the program

    ShapePath {
        id: outline
        readonly property point a: sector.point(sector.outer, -1)
        readonly property point b: sector.point(sector.outer, 1)
        readonly property point c: sector.point(sector.inner, 1)
        readonly property point d: sector.point(sector.inner, -1)
        strokeWidth: -1
        fillColor: sector.color
        startX: a.x; startY: a.y
        PathArc { x: outline.b.x; y: outline.b.y; radiusX: sector.outer; radiusY: sector.outer }
        PathLine { x: outline.c.x; y: outline.c.y }
        PathArc { x: outline.d.x; y: outline.d.y; radiusX: sector.inner; radiusY: sector.inner; direction: PathArc.Counterclockwise }
        PathLine { x: outline.a.x; y: outline.a.y }
    }
}
