#pragma once

#include <QObject>
#include <QtGlobal>
#include <QtQml/qqmlregistration.h>

struct Point2D;

namespace PageOrientations {
Q_NAMESPACE
QML_NAMED_ELEMENT(PageOrientation)
enum class PageOrientation : quint8 { Portrait = 0, Landscape = 1 };
Q_ENUM_NS(PageOrientation)
} // namespace PageOrientations
using PageOrientations::PageOrientation;

// The values are clockwise rotations in degrees.
namespace PageRotations {
Q_NAMESPACE
QML_NAMED_ELEMENT(PageRotation)
enum class PageRotation : qint16 { None = 0, Clockwise90 = 90, Clockwise180 = 180, Clockwise270 = 270 };
Q_ENUM_NS(PageRotation)
} // namespace PageRotations
using PageRotations::PageRotation;

namespace RotationDirections {
Q_NAMESPACE
QML_NAMED_ELEMENT(RotationDirection)
enum class RotationDirection : qint16 { Clockwise = -1, CounterClockwise = 1 };
Q_ENUM_NS(RotationDirection)
} // namespace RotationDirections
using RotationDirections::RotationDirection;

// Direction of a vector, with y pointing up: 1 is up and to the right, the others follow counterclockwise.
enum class Quadrant : quint8 { Quadrant1 = 1, Quadrant2 = 2, Quadrant3 = 3, Quadrant4 = 4 };

// Corner of a rectangle, with y pointing up. Each corner has the same number as the quadrant in its direction.
enum class Corner : quint8 { TopRight = 1, TopLeft = 2, BottomLeft = 3, BottomRight = 4 };

enum class RelativePoint : quint8 {
    TopLeft = 0,
    TopCenter = 1,
    TopRight = 2,
    CenterLeft = 3,
    Center = 4,
    CenterRight = 5,
    BottomLeft = 6,
    BottomCenter = 7,
    BottomRight = 8,
};

PageRotation rotate(PageRotation rotation, PageRotation byRotation, RotationDirection direction);

// Returns the corner of the unrotated page where text starts, because it is at the top left after the rotation. Assumes
// that y points down, so that `BottomLeft` is the corner at the upper left. For page coordinates, where y points up,
// pass the result to `flipY`.
Corner getTextRotationCorner(PageRotation rotation);

Quadrant opposite(Quadrant quadrant);
Corner opposite(Corner corner);
Quadrant flipY(Quadrant quadrant);
Corner flipY(Corner corner);

constexpr bool isNorth(Quadrant quadrant)
{
    return quadrant == Quadrant::Quadrant1 || quadrant == Quadrant::Quadrant2;
}

constexpr bool isSouth(Quadrant quadrant)
{
    return !isNorth(quadrant);
}

constexpr bool isWest(Quadrant quadrant)
{
    return quadrant == Quadrant::Quadrant2 || quadrant == Quadrant::Quadrant3;
}

constexpr bool isEast(Quadrant quadrant)
{
    return !isWest(quadrant);
}

// Position of the corner in the unit square.
Point2D toPoint(Corner corner);

// Change the signs of an offset from a corner of a rectangle, so that it points away from the center (outward) or
// towards it (inward).
Point2D createOutwardOffset(Quadrant quadrant, const Point2D& offset);
Point2D createOutwardOffset(Corner corner, const Point2D& offset);
Point2D createInwardOffset(Quadrant quadrant, const Point2D& offset);
Point2D createInwardOffset(Corner corner, const Point2D& offset);
