#include <geometry/Orientations.h>

#include <framework/Guard.h>
#include <geometry/Point2D.h>

namespace {

// Returns the number of a corner or quadrant, 1 to 4. Throws for other values, which may come from files or casts.
template <class TEnum> int checkedNumber(TEnum value, const char* name)
{
    const int number = static_cast<int>(value);
    Guard::isBetween(number, 1, 4, name);
    return number;
}

} // namespace

PageRotation rotate(PageRotation rotation, PageRotation byRotation, RotationDirection direction)
{
    const int sign = direction == RotationDirection::CounterClockwise ? -1 : 1;
    const int degrees = (static_cast<int>(rotation) + sign * static_cast<int>(byRotation)) % 360;
    return static_cast<PageRotation>(degrees < 0 ? degrees + 360 : degrees);
}

Corner getTextRotationCorner(PageRotation rotation)
{
    switch (rotation) {
    case PageRotation::None:
        return Corner::BottomLeft;
    case PageRotation::Clockwise90:
        return Corner::TopLeft;
    case PageRotation::Clockwise180:
        return Corner::TopRight;
    case PageRotation::Clockwise270:
        return Corner::BottomRight;
    }
    throw ArgumentOutOfRangeError({}, QStringLiteral("A page can be rotated by 0, 90, 180 or 270 degrees."),
        QString::number(static_cast<int>(rotation)));
}

Quadrant opposite(Quadrant quadrant)
{
    return static_cast<Quadrant>((checkedNumber(quadrant, "quadrant") + 1) % 4 + 1);
}

Corner opposite(Corner corner)
{
    return static_cast<Corner>(opposite(static_cast<Quadrant>(corner)));
}

Quadrant flipY(Quadrant quadrant)
{
    return static_cast<Quadrant>(5 - checkedNumber(quadrant, "quadrant"));
}

Corner flipY(Corner corner)
{
    return static_cast<Corner>(flipY(static_cast<Quadrant>(corner)));
}

Point2D toPoint(Corner corner)
{
    checkedNumber(corner, "corner");
    const auto quadrant = static_cast<Quadrant>(corner);
    return {isEast(quadrant) ? 1.0 : 0.0, isNorth(quadrant) ? 1.0 : 0.0};
}

Point2D createOutwardOffset(Quadrant quadrant, const Point2D& offset)
{
    checkedNumber(quadrant, "quadrant");
    return {isEast(quadrant) ? offset.x : -offset.x, isNorth(quadrant) ? offset.y : -offset.y};
}

Point2D createOutwardOffset(Corner corner, const Point2D& offset)
{
    return createOutwardOffset(static_cast<Quadrant>(corner), offset);
}

Point2D createInwardOffset(Quadrant quadrant, const Point2D& offset)
{
    return createOutwardOffset(opposite(quadrant), offset);
}

Point2D createInwardOffset(Corner corner, const Point2D& offset)
{
    return createInwardOffset(static_cast<Quadrant>(corner), offset);
}
