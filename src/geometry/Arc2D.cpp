#include <geometry/Arc2D.h>

#include <numbers>

Arc2D::Arc2D(const Point2D& start, const Point2D& end, const Dimensions& radius, Angle rotation, bool isLarge,
    RotationDirection direction)
    : _startPoint(start), _endPoint(end), _ellipse(start, 0, 0), _rotation(rotation), _isLarge(isLarge),
      _direction(direction)
{
    if (start == end)
        return;

    const Point2D middle = (start + end) / 2;
    const double sign = direction == RotationDirection::Clockwise ? 1 : -1;
    if (!(radius.area() > 0)) {
        // Represents the straight line between the end points as an ellipse without a height.
        _ellipse = {middle, (end - start).length() / 2, 0};
        _rotation = (end - start).angle();
        _startAngle = std::numbers::pi;
        _sweepAngle = sign * std::numbers::pi;
        return;
    }

    // Transforms the chord (the line between the end points) so that the ellipse becomes the unit circle. The center of
    // this circle is on the perpendicular through the middle of the chord.
    Point2D halfChord = ((start - end) / 2).rotate(-rotation) / radius.asVector();
    const double enlargement = std::max(halfChord.length(), 1.0);
    halfChord = halfChord / enlargement;
    const double distance = std::sqrt(std::max(1 - halfChord.lengthSquared(), 0.0));
    const Point2D center = halfChord.normalized().normal2() * (isLarge ? sign : -sign) * distance;

    _ellipse = {middle + (center * radius * enlargement).rotate(rotation), radius.width() * enlargement,
        radius.height() * enlargement};
    _startAngle = (halfChord - center).angle();
    const double shortSweep = 2 * std::atan2(halfChord.length(), distance);
    _sweepAngle = sign * (isLarge ? Angle::tao - shortSweep : shortSweep);
}

Point2D Arc2D::interpolate(double t) const
{
    return _ellipse.center + ((_startAngle + t * _sweepAngle).unitPoint() * _ellipse.radius).rotate(_rotation);
}

double Arc2D::computeLength(quint32 resolution) const
{
    Guard::isPositive(resolution, "resolution");
    double length = 0;
    Point2D from = interpolate(0);
    for (quint32 i = 1; i <= resolution; ++i) {
        const Point2D to = interpolate(i / double(resolution));
        length += from.distanceTo(to);
        from = to;
    }
    return length;
}

Rectangle2D Arc2D::computeBounds() const
{
    Rectangle2D bounds(_startPoint, _endPoint);
    const bool isClockwise = _direction == RotationDirection::Clockwise;
    const Angle first = _ellipse.findAngleOf(isClockwise ? _startPoint : _endPoint);
    const Angle last = _ellipse.findAngleOf(isClockwise ? _endPoint : _startPoint);
    for (const Point2D& extreme : _ellipse.findExtrema(_rotation))
        if ((_ellipse.findAngleOf(extreme) - first).actual() < (last - first).actual())
            bounds = bounds.unite(extreme);
    return bounds;
}

std::vector<Curve2D> Arc2D::toCurves() const
{
    const int count = static_cast<int>(std::ceil(std::abs(_sweepAngle.radians) / (std::numbers::pi / 2) - 1e-9));
    const Angle step = _sweepAngle / std::max(count, 1);
    // Distance between an end point and its control point, for a Bézier curve that approximates an arc of the unit
    // circle.
    const double handleLength = 4.0 / 3 * std::tan(step.radians / 4);

    std::vector<Curve2D> curves;
    for (int i = 0; i < count; ++i) {
        const Point2D from = (_startAngle + i * step).unitPoint();
        const Point2D to = (_startAngle + (i + 1) * step).unitPoint();
        const auto onPage = [&](const Point2D& point) {
            return _ellipse.center + (point * _ellipse.radius).rotate(_rotation);
        };
        curves.push_back({i == 0 ? _startPoint : curves.back().end, onPage(from + from.normal2() * handleLength),
            onPage(to - to.normal2() * handleLength), i + 1 == count ? _endPoint : onPage(to)});
    }
    return curves;
}
