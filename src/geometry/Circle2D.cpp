#include <geometry/Circle2D.h>

std::optional<std::array<Point2D, 2>> Circle2D::findIntersections(const Circle2D& circle, UFloat tolerance) const
{
    const float distance = center.distanceTo(circle.center);
    const float difference = std::abs(static_cast<float>(radius - circle.radius));
    if (distance > static_cast<float>(radius + circle.radius) || difference > distance)
        return std::nullopt;
    if (distance <= tolerance && difference <= tolerance)
        return std::nullopt;

    // `along` is the distance from the center to the line through both intersections, `across` half the distance
    // between them. For touching circles, a rounding error may make the difference of the squares negative.
    const double along = (radius * radius - circle.radius * circle.radius + double(distance) * distance) / 2 / distance;
    const double across = std::sqrt(std::max(radius * radius - along * along, 0.0));
    const Point2D direction = (circle.center - center) / distance;
    const Point2D middle = center + direction * along;
    return std::array{middle - direction.normal2() * across, middle + direction.normal2() * across};
}

std::optional<std::array<Line2D, 2>> Circle2D::findTangents(const Point2D& point, UFloat tolerance) const
{
    const double distance = center.distanceTo(point);
    if (radius > distance)
        return std::nullopt;
    const double length = std::sqrt(distance * distance - radius * radius);
    const auto touched = findIntersections({point, length}, tolerance);
    if (!touched)
        return std::nullopt;
    return std::array{Line2D(point, touched->front()), Line2D(point, touched->back())};
}

std::optional<std::array<Line2D, 2>> Circle2D::findOuterTangents(const Circle2D& circle, UFloat tolerance) const
{
    if (radius > circle.radius)
        return circle.findOuterTangents(*this, tolerance);

    // The outer tangents are parallel to the tangents from this circle's center to a circle around the other center
    // whose radius is the difference of both radii.
    auto tangents = Circle2D(circle.center, circle.radius - radius).findTangents(center, tolerance);
    if (!tangents)
        return std::nullopt;
    const auto outward = [&](const Line2D& tangent) { return tangent.asVector().normalized().normal2() * radius; };
    return std::array{tangents->front() + outward(tangents->front()), tangents->back() - outward(tangents->back())};
}

Circle2D Circle2D::transform(const Matrix2D& matrix) const
{
    const Point2D newCenter = center.transform(matrix);
    return {newCenter, newCenter.distanceTo(center.translate(radius, 0).transform(matrix))};
}
