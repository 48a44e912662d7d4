#pragma once

#include <geometry/Line2D.h>
#include <geometry/Rectangle2D.h>

#include <array>

// An ellipse with horizontal and vertical axes.
struct Ellipse2D {
    Point2D center;
    // The radii along x and y.
    Dimensions radius;

    Ellipse2D() = default;
    Ellipse2D(const Point2D& center, const Dimensions& radius) : center(center), radius(radius) { }
    Ellipse2D(const Point2D& center, UDouble radiusX, UDouble radiusY) : center(center), radius(radiusX, radiusY) { }

    // The ellipse that the user draws by dragging along this line. It passes through the corners of the line's bounding
    // box, so that its stroke is under the pen.
    static Ellipse2D fromLineDrag(const Line2D& line, UFloat thickness);

    double width() const { return 2 * radius.width(); }
    double height() const { return 2 * radius.height(); }
    Rectangle2D bounds() const;
    double area() const;
    bool isCircle() const { return radius.isSquare(); }
    bool hasDimensions() const { return radius.area() > 0; }
    bool contains(const Point2D& point) const;

    Point2D interpolate(Angle angle) const;
    // The direction from the center, which differs from the parameter of `interpolate` unless the ellipse is a circle.
    Angle findAngleOf(const Point2D& point) const { return (point - center).angle(); }
    Ellipse2D translate(const Point2D& offset) const { return {center + offset, radius}; }
    // Throws if the matrix contains a rotation.
    Ellipse2D transform(const Matrix2D& matrix) const;

    // The bounds and the extrema (rightmost, leftmost, topmost and lowest point) after rotating the ellipse about its
    // center.
    Rectangle2D computeRotatedBounds(Angle rotation) const;
    std::array<Point2D, 4> findExtrema(Angle rotation) const;

    bool operator==(const Ellipse2D& other) const = default;
};
