#include <viewer/selection/SelectionArithmetic.h>

Point2D SelectionArithmetic::pointOf(const Rectangle2D& frame, ScaleHandle handle)
{
    return frame.center() + frame.relativeCenter() * Point2D(handle.x, handle.y);
}

Matrix2D SelectionArithmetic::scale(
    const Rectangle2D& frame, ScaleHandle handle, const Point2D& offset, bool isUniform, double smallest)
{
    const auto factor = [&](int side, double size, double distance) {
        if (side == 0 || size <= 0)
            return 1.0;
        return std::max(size + side * distance, std::min(smallest, size)) / size;
    };
    double x = factor(handle.x, frame.width(), offset.x);
    double y = factor(handle.y, frame.height(), offset.y);
    if (isUniform && handle.x != 0 && handle.y != 0 && frame.hasDimensions()) {
        const double minFactor = std::min(1.0, smallest / frame.shortestSide());
        x = y = std::max(std::min(x, y), minFactor);
    }
    return Matrix2D::createScale(x, y, pointOf(frame, {-handle.x, -handle.y}));
}

Angle SelectionArithmetic::rotate(
    const Point2D& center, const Point2D& from, const Point2D& to, Angle startingAngle, bool isSnapping)
{
    const Angle rotation = Angle::fromVectors(from - center, to - center);
    return isSnapping ? (rotation + startingAngle).snapTo(snapInterval) - startingAngle : rotation;
}

bool SelectionArithmetic::isCrossing(const std::vector<Point2D>& polygon, std::size_t vertex)
{
    const std::size_t count = polygon.size();
    const auto side = [&](std::size_t index) { return Line2D(polygon[index % count], polygon[(index + 1) % count]); };
    for (const std::size_t moved : {vertex, vertex + count - 1})
        for (std::size_t distance = 2; distance + 1 < count; ++distance) // skips adjacent sides, which share a vertex
            if (side(moved).intersectsWith(side(moved + distance)))
                return true;
    return false;
}
