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

    // Returns nothing if the circles are equal or do not intersect, and the same point twice if they touch.
    std::optional<std::array<Point2D, 2>> findIntersections(const Circle2D& circle, UFloat tolerance = 0) const;
    // The tangents through the point, which end at the circle. Returns nothing for a point inside the circle.
    std::optional<std::array<Line2D, 2>> findTangents(const Point2D& point, UFloat tolerance = 0) const;
    // The outer tangents of both circles, from the smaller to the larger one.
    std::optional<std::array<Line2D, 2>> findOuterTangents(const Circle2D& circle, UFloat tolerance = 0) const;

    Circle2D translate(const Point2D& offset) const { return {center + offset, radius}; }
    Angle findAngleOf(const Point2D& point) const { return (point - center).angle(); }
    Circle2D transform(const Matrix2D& matrix) const;

    bool operator==(const Circle2D& other) const = default;
};
