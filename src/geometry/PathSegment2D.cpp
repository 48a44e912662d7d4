#include <geometry/PathSegment2D.h>

#include <geometry/Arc2D.h>
#include <geometry/Polygon2D.h>

#include <QLocale>

namespace {

LineSegment2D transformed(const LineSegment2D& line, const Matrix2D& matrix)
{
    return {line.point.transform(matrix)};
}

BezierSegment2D transformed(const BezierSegment2D& curve, const Matrix2D& matrix)
{
    return {
        curve.point.transform(matrix), curve.controlPoint1.transform(matrix), curve.controlPoint2.transform(matrix)};
}

QuadraticBezierSegment2D transformed(const QuadraticBezierSegment2D& curve, const Matrix2D& matrix)
{
    return {curve.point.transform(matrix), curve.controlPoint.transform(matrix)};
}

ArcSegment2D transformed(const ArcSegment2D& arc, const Matrix2D& matrix)
{
    const auto halfAxis = [&](const Point2D& axis) { return axis.transform(matrix) - matrix.translation(); };
    const Point2D x = halfAxis(arc.angle.unitPoint() * arc.radiusX);
    const Point2D y = halfAxis(arc.angle.unitPoint().normal2() * arc.radiusY);

    // If the matrix contains a skew, the transformed half axes `x` and `y` are no longer perpendicular. `axisAngle` is
    // the parametric angle from them to the perpendicular axes of the new ellipse.
    const double difference = x.lengthSquared() - y.lengthSquared();
    const double product = 2 * x.dot(y);
    const double axisAngle = std::atan2(difference < 0 ? -product : product, std::abs(difference)) / 2;
    const Point2D newX = x * std::cos(axisAngle) + y * std::sin(axisAngle);
    const Point2D newY = y * std::cos(axisAngle) - x * std::sin(axisAngle);

    const bool isMirrored = matrix.determinant() < 0;
    const bool isClockwise = (arc.direction == RotationDirection::Clockwise) != isMirrored;
    return {arc.point.transform(matrix), newX.length(), newY.length(), newX.angle(), arc.isLarge,
        isClockwise ? RotationDirection::Clockwise : RotationDirection::CounterClockwise};
}

Rectangle2D boundsOf(const LineSegment2D& line, const Point2D& fromPoint)
{
    return {fromPoint, line.point};
}

Rectangle2D boundsOf(const BezierSegment2D& curve, const Point2D& fromPoint)
{
    return Curve2D{fromPoint, curve.controlPoint1, curve.controlPoint2, curve.point}.computeBounds();
}

Rectangle2D boundsOf(const QuadraticBezierSegment2D& curve, const Point2D& fromPoint)
{
    return Curve2D::fromQuadratic(fromPoint, curve.controlPoint, curve.point).computeBounds();
}

Rectangle2D boundsOf(const ArcSegment2D& arc, const Point2D& fromPoint)
{
    return arc.toArc(fromPoint).computeBounds();
}

QString textOf(const LineSegment2D& line)
{
    return u'L' + line.point.abbreviation();
}

QString textOf(const BezierSegment2D& curve)
{
    return QStringLiteral("C%1 %2, %3")
        .arg(curve.controlPoint1.abbreviation(), curve.controlPoint2.abbreviation(), curve.point.abbreviation());
}

QString textOf(const QuadraticBezierSegment2D& curve)
{
    return QStringLiteral("Q%1 %2").arg(curve.controlPoint.abbreviation(), curve.point.abbreviation());
}

QString textOf(const ArcSegment2D& arc)
{
    const auto flag = [](bool isSet) { return isSet ? QStringLiteral("1") : QStringLiteral("0"); };
    const auto full = [](double value) { return QString::number(value, 'g', QLocale::FloatingPointShortest); };
    return QStringLiteral("A%1 %2 %3,%4 %5,%6")
        .arg(Point2D(arc.radiusX, arc.radiusY).abbreviation(), QString::number(arc.angle.radians, 'f', 2),
            flag(arc.isLarge), flag(arc.direction == RotationDirection::Clockwise), full(arc.point.x),
            full(arc.point.y));
}

} // namespace

Arc2D ArcSegment2D::toArc(const Point2D& fromPoint) const
{
    return {fromPoint, point, {radiusX, radiusY}, angle, isLarge, direction};
}

const Point2D& PathSegment2D::point() const
{
    return std::visit([](const auto& segment) -> const Point2D& { return segment.point; }, *this);
}

PathSegment2D PathSegment2D::transform(const Matrix2D& matrix) const
{
    return std::visit([&](const auto& segment) -> PathSegment2D { return transformed(segment, matrix); }, *this);
}

Rectangle2D PathSegment2D::computeBounds(const Point2D& fromPoint, UFloat strokeThickness) const
{
    if (strokeThickness > 0 && type() == PathSegmentType::Line)
        return Polygon2D::createFromLineStroke(fromPoint, point(), strokeThickness).bounds();

    const Rectangle2D bounds = std::visit([&](const auto& segment) { return boundsOf(segment, fromPoint); }, *this);
    return strokeThickness > 0 ? bounds.inflate(strokeThickness) : bounds;
}

std::optional<PathSegment2D> PathSegment2D::reduce(const Point2D& fromPoint, double tolerance) const
{
    if (type() != PathSegmentType::Line) {
        const Rectangle2D bounds = computeBounds(fromPoint);
        if (bounds.width() >= tolerance || bounds.height() >= tolerance)
            return *this;
    }
    if (tolerance > fromPoint.distanceTo(point()))
        return std::nullopt;
    return LineSegment2D{point()};
}

QString PathSegment2D::abbreviation() const
{
    return std::visit([](const auto& segment) { return textOf(segment); }, *this);
}
