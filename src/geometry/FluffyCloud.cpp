#include <geometry/FluffyCloud.h>

#include <algorithm>
#include <numbers>

namespace {

// Limits the work. More bumps would be too small to see.
constexpr double maxBumpCount = 10'000;

// A polygon along the ellipse in the box, with a corner for each bump at equal distances.
Polygon2D alongEllipse(const Rectangle2D& box, double step)
{
    constexpr int sampleCount = 1000;
    const Ellipse2D ellipse(box.center(), box.width() / 2, box.height() / 2);
    // Starts where the curvature is low. At a sharp end, `createBumps` could not tell which side of the bumps is
    // inside.
    const double start = ellipse.radius.isWide() ? 90 : 0;
    const auto pointAt = [&](double sample) {
        return ellipse.interpolate(Angle::fromDegrees(start + 360 * sample / sampleCount));
    };
    std::vector<double> lengths{0}; // length of the ellipse up to each point
    for (int sample = 1; sample <= sampleCount; ++sample)
        lengths.push_back(lengths.back() + pointAt(sample - 1).distanceTo(pointAt(sample)));

    std::vector<Point2D> corners;
    const double count = std::clamp(std::round(lengths.back() / step), 4.0, maxBumpCount);
    for (int i = 0; i < count; ++i) {
        const double length = lengths.back() * i / count;
        const auto next = std::ranges::upper_bound(lengths, length);
        const double rest = next == lengths.end() ? 0 : (*next - length) / (*next - *std::prev(next));
        corners.push_back(pointAt(double(next - lengths.begin()) - rest));
    }
    return Polygon2D(std::move(corners));
}

} // namespace

struct FluffyCloud::Bump {
    Circle2D circle;
    // The intersection with the previous bump, where the outline of this bump starts.
    Point2D start;
};

FluffyCloud FluffyCloud::createFromBounds(
    const Rectangle2D& bounds, UFloat radius, UFloat strokeThickness, bool isRound)
{
    FluffyCloud cloud;
    cloud.strokeThickness = strokeThickness;
    cloud.fitInto(bounds, radius, isRound);
    const double innerSide = std::max(bounds.shortestSide() - strokeThickness, 0.0);
    const auto smallerRadius = static_cast<float>(innerSide / 4);
    // Whether the outline is smaller than the box, because adjacent bumps cover the one at a corner.
    const auto isShort = [&] {
        const Rectangle2D drawn = cloud.createOutline().computeBounds(strokeThickness);
        return bounds.width() - drawn.width() > radius / 2 || bounds.height() - drawn.height() > radius / 2;
    };
    if (smallerRadius < radius && (innerSide < 2 * radius || cloud.createBumps().size() < 4 || isShort()))
        cloud.fitInto(bounds, smallerRadius, isRound);
    return cloud;
}

Rectangle2D FluffyCloud::computeBounds(const Polygon2D& shape, UFloat radius, UFloat strokeThickness)
{
    Rectangle2D bounds;
    for (const Point2D& vertex : shape.points())
        bounds = bounds.unite(Rectangle2D::fromEllipse(vertex, radius + strokeThickness / 2));
    return bounds;
}

std::vector<IVectorElement2D> FluffyCloud::draw() const
{
    Path2D path;
    path.transform = matrix;
    path.strokeThickness = strokeThickness;
    path.stroke = strokeColor;
    path.fill = fillColor;
    path.startCap = CapStyle::Round;
    path.endCap = CapStyle::Round;
    path.lineJoin = LineJoin::Round;
    if (!shape.points().empty())
        path.data = PathGeometry2D(createOutline());
    return {path};
}

void FluffyCloud::fitInto(const Rectangle2D& box, UFloat newRadius, bool isRound)
{
    radius = newRadius;
    const double inset = 2 * radius + strokeThickness;
    const Rectangle2D middle(box.center(), std::max(box.width() - inset, 0.0), std::max(box.height() - inset, 0.0));
    shape = isRound && radius > 0 ? alongEllipse(middle, 2 * radius * overlap) : Polygon2D(middle);
}

std::vector<Circle2D> FluffyCloud::createCircles() const
{
    const double usualStep = 2 * radius * overlap;
    if (!(usualStep > 0) || shape.perimeter() > maxBumpCount * usualStep)
        return {};

    std::vector<Circle2D> circles;
    Point2D from = shape.points().back();
    for (const Point2D& to : shape.points()) {
        const double length = from.distanceTo(to);
        const double step = isStretched ? length / std::max(std::round(length / usualStep), 1.0) : usualStep;
        // Omits a bump at the end of the edge, because the next edge begins with one.
        for (int i = 0; (i + 0.1) * step < length; ++i)
            circles.push_back({from.interpolate(to, i * step / length), double(radius)});
        from = to;
    }
    return circles;
}

std::vector<FluffyCloud::Bump> FluffyCloud::createBumps() const
{
    std::vector<Circle2D> circles = createCircles();
    const auto crossings = circles.size() < 3 ? std::nullopt : circles[0].findIntersections(circles[1]);
    if (!crossings)
        return {};
    // Orders the circles so that the first of the two intersections of adjacent circles is the outer one.
    if (shape.contains(crossings->front()))
        std::ranges::reverse(circles);

    std::vector<Bump> bumps;
    Circle2D previous = circles.back();
    for (std::size_t i = 0; i < circles.size(); ++i) {
        const auto joints = previous.findIntersections(circles[i]);
        if (!joints)
            continue;
        const Point2D& start = isInverted ? joints->back() : joints->front();
        // In a narrow corner the next bump may cover this one.
        if (circles[(i + 1) % circles.size()].contains(start))
            continue;
        bumps.push_back({circles[i], start});
        previous = circles[i];
    }
    return bumps;
}

PathFigure2D FluffyCloud::createOutline() const
{
    const std::vector<Bump> bumps = createBumps();
    const bool isFilled = !fillColor.isTransparent();
    if (bumps.empty())
        return PathFigure2D::createPolygon(shape, isFilled);

    PathFigure2D figure(bumps.front().start);
    figure.isClosed = true;
    figure.isFilled = isFilled;
    for (std::size_t i = 0; i < bumps.size(); ++i) {
        const Circle2D& circle = bumps[i].circle;
        const Point2D& end = bumps[(i + 1) % bumps.size()].start;
        const auto appendArc = [&](const Point2D& point, RotationDirection direction) {
            const Angle turn = circle.findAngleOf(point) - circle.findAngleOf(figure.endPoint());
            const Angle sweep = direction == RotationDirection::Clockwise ? turn : -turn;
            figure.appendArc(point, radius, direction, sweep.actual().radians > std::numbers::pi);
        };
        const bool overshoots = overshoot.radians != 0;
        if (overshoots)
            appendArc(
                (isInverted ? figure.endPoint() : end).rotate(overshoot, circle.center), RotationDirection::Clockwise);
        appendArc(end, isInverted || overshoots ? RotationDirection::CounterClockwise : RotationDirection::Clockwise);
    }
    return figure;
}
