#pragma once

#include <geometry/Rectangle2D.h>

// A polygon, closed from the last point to the first.
class Polygon2D {
public:
    Polygon2D() = default;
    explicit Polygon2D(std::vector<Point2D> points) : _points(std::move(points)) { }
    explicit Polygon2D(const Rectangle2D& rectangle);

    // The area of a stroke with this thickness, without caps.
    static Polygon2D createFromLineStroke(const Point2D& point1, const Point2D& point2, UFloat thickness);
    // The convex hull of the points, without points on its edges. Runs clockwise from the leftmost point, or from the
    // lowest of several leftmost points.
    static Polygon2D createConvexHull(std::vector<Point2D> points);

    const std::vector<Point2D>& points() const { return _points; }
    Rectangle2D bounds() const { return Rectangle2D::from(_points); }
    float perimeter() const;
    // Only correct for polygons that do not intersect themselves.
    float computeSimpleArea() const;
    // A point exactly on an edge may count either way.
    bool contains(const Point2D& point) const;

    Polygon2D transform(const Matrix2D& matrix) const;
    Polygon2D translate(const Point2D& offset) const;
    Polygon2D rotate(Angle rotation, const Point2D& center) const;

private:
    std::vector<Point2D> _points;
};
