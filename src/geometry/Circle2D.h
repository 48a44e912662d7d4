#pragma once

#include <geometry/Ellipse2D.h>

struct Circle2D {
    Point2D center;
    UDouble radius;

    Circle2D() = default;
    Circle2D(const Point2D& center, UDouble radius) : center(center), radius(radius) { }
    Circle2D(double centerX, double centerY, UDouble radius) : center(centerX, centerY), radius(radius) { }

    operator Ellipse2D() const { return {center, radius, radius}; }

    double diameter() const { return 2 * radius; }
    Rectangle2D bounds() const { return Ellipse2D(*this).bounds(); }
    double area() const { return Ellipse2D(*this).area(); }
    bool contains(const Point2D& point) const { return center.distanceTo(point) <= radius; }

    // Nothing when the circles do not meet, or coincide. Circles that touch give the same point twice.
    std::optional<std::array<Point2D, 2>> findIntersections(const Circle2D& circle, UFloat tolerance = 0) const;
    // The lines from the point to where they touch the circle; nothing for a point inside.
    std::optional<std::array<Line2D, 2>> findTangents(const Point2D& point, UFloat tolerance = 0) const;
    // The lines that touch both circles on the same side, from the smaller circle to the larger one.
    std::optional<std::array<Line2D, 2>> findOuterTangents(const Circle2D& circle, UFloat tolerance = 0) const;

    Circle2D translate(const Point2D& offset) const { return {center + offset, radius}; }
    Angle findAngleOf(const Point2D& point) const { return (point - center).angle(); }
    Circle2D transform(const Matrix2D& matrix) const;

    bool operator==(const Circle2D& other) const = default;
};
