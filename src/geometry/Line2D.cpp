#include <geometry/Line2D.h>

#include <geometry/TextQuad2D.h>

bool Line2D::intersectsWith(const Line2D& line, double tolerance) const
{
    const Point2D r = asVector();
    const Point2D s = line.asVector();
    const double denominator = r.cross(s);
    if (std::abs(denominator) <= tolerance)
        return false;
    const Point2D between = line.point1 - point1;
    const double t = between.cross(s) / denominator;
    const double u = between.cross(r) / denominator;
    return t >= 0 && t <= 1 && u >= 0 && u <= 1;
}

std::optional<Point2D> Line2D::tryIntersect(const Line2D& line) const
{
    const double denominator = asVector().cross(line.asVector());
    if (denominator == 0)
        return std::nullopt;
    // Checks the position along the segment. Comparing the point with the segment's bounds would fail for horizontal
    // and vertical segments, because of rounding errors.
    const double t = (line.point1 - point1).cross(line.asVector()) / denominator;
    return t >= 0 && t <= 1 ? std::optional(point1.interpolate(point2, t)) : std::nullopt;
}

Line2D Line2D::withUniformBounds() const
{
    return {point1, point1 + createOutwardOffset(direction(), Point2D(1, 1) * toRectangle().shortestSide())};
}

Line2D Line2D::fitIn(const TextQuad2D& quad) const
{
    const auto [rectangle, matrix] = quad.normalize();
    return transform(matrix).fitIn(rectangle).transform(matrix.inverse());
}

QString Line2D::toString() const
{
    return QStringLiteral("Line2D: %1 => %2").arg(point1.toString(), point2.toString());
}
