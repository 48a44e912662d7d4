#include <geometry/Ellipse2D.h>

#include <numbers>

namespace {

// The size of a rotated ellipse's bounding box, and where the ellipse touches it: `offsetX` is the horizontal offset of
// the topmost point from the center, `offsetY` the vertical offset of the rightmost point.
struct RotatedEllipse {
    double halfWidth;
    double halfHeight;
    double offsetX;
    double offsetY;

    RotatedEllipse(const Dimensions& radius, Angle rotation)
    {
        const Point2D x = rotation.unitPoint() * radius.width();
        const Point2D y = rotation.unitPoint().normal2() * radius.height();
        halfWidth = std::hypot(x.x, y.x);
        halfHeight = std::hypot(x.y, y.y);
        const double product = x.x * x.y + y.x * y.y;
        offsetX = halfHeight > 0 ? product / halfHeight : 0;
        offsetY = halfWidth > 0 ? product / halfWidth : 0;
    }
};

} // namespace

Ellipse2D Ellipse2D::fromLineDrag(const Line2D& line, UFloat thickness)
{
    const double inset = thickness * 0.5;
    const Rectangle2D box = line.toRectangle();
    const auto radius = [&](double side) { return (std::max(side - inset, 0.0) * std::numbers::sqrt2 + inset) * 0.5; };
    return {box.center(), radius(box.width()), radius(box.height())};
}

Rectangle2D Ellipse2D::bounds() const
{
    return Rectangle2D::fromEllipse(center, radius.width(), radius.height());
}

double Ellipse2D::area() const
{
    return std::numbers::pi * radius.area();
}

bool Ellipse2D::contains(const Point2D& point) const
{
    const Point2D offset = point - center;
    const Point2D share = offset * offset / (radius * radius);
    return hasDimensions() && share.x + share.y <= 1;
}

Point2D Ellipse2D::interpolate(Angle angle) const
{
    return center + angle.unitPoint() * radius;
}

Ellipse2D Ellipse2D::transform(const Matrix2D& matrix) const
{
    Guard::isTrue(
        matrix.rotation().radians == 0, QStringLiteral("Rotations are not supported at this time."), "matrix");
    const Point2D newCenter = center.transform(matrix);
    return {newCenter, newCenter.distanceTo(center.translate(radius.width(), 0).transform(matrix)),
        newCenter.distanceTo(center.translate(0, radius.height()).transform(matrix))};
}

Rectangle2D Ellipse2D::computeRotatedBounds(Angle rotation) const
{
    const RotatedEllipse rotated(radius, rotation);
    return Rectangle2D::fromEllipse(center, rotated.halfWidth, rotated.halfHeight);
}

std::array<Point2D, 4> Ellipse2D::findExtrema(Angle rotation) const
{
    const RotatedEllipse rotated(radius, rotation);
    const Point2D right(rotated.halfWidth, rotated.offsetY);
    const Point2D top(rotated.offsetX, rotated.halfHeight);
    return {center + right, center - right, center + top, center - top};
}
