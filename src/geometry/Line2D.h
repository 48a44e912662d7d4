#pragma once

#include <geometry/Matrix2D.h>
#include <geometry/Rectangle2D.h>

// A segment that runs from the first point to the second.
struct Line2D {
    Point2D point1;
    Point2D point2;

    constexpr Line2D() = default;
    constexpr Line2D(const Point2D& point1, const Point2D& point2) : point1(point1), point2(point2) { }
    constexpr Line2D(double x1, double y1, double x2, double y2) : point1(x1, y1), point2(x2, y2) { }
    Line2D(const Point2D& point1, double length, Angle rotation)
        : point1(point1), point2(point1 + rotation.unitPoint() * length)
    {
    }
    static Line2D fromCenter(const Point2D& center, double length, Angle rotation)
    {
        return {center - rotation.unitPoint() * (length / 2), length, rotation};
    }
    static constexpr Line2D createHorizontal(double y, double x1, double x2) { return {x1, y, x2, y}; }
    static constexpr Line2D createVertical(double x, double y1, double y2) { return {x, y1, x, y2}; }

    constexpr double left() const { return std::min(point1.x, point2.x); }
    constexpr double right() const { return std::max(point1.x, point2.x); }
    // In screen coordinates, where y points down: the top is the smaller y.
    constexpr double top() const { return std::min(point1.y, point2.y); }
    constexpr double bottom() const { return std::max(point1.y, point2.y); }
    constexpr Point2D asVector() const { return point2 - point1; }
    constexpr Quadrant direction() const { return asVector().quadrant(); }
    Angle angle() const { return asVector().angle(); }
    float length() const { return point1.distanceTo(point2); }
    constexpr Line2D reverse() const { return {point2, point1}; }
    constexpr Point2D midPoint() const { return (point1 + point2) / 2; }
    constexpr Rectangle2D toRectangle() const { return {point1, point2}; }

    // Whether both segments cross or touch. Always false for parallel segments. They count as parallel if the cross
    // product of their vectors is at most `tolerance`.
    bool intersectsWith(const Line2D& line, double tolerance = 0) const;
    // The intersection of this segment with the other line, which is treated as infinite.
    std::optional<Point2D> tryIntersect(const Line2D& line) const;

    // Rotate the line about `point1`.
    Line2D rotate(Angle angle) const { return {point1, point2.rotate(angle, point1)}; }
    Line2D snapTo(Angle interval) const { return rotate(angle().snapTo(interval) - angle()); }
    // Moves the second point so that the bounding box becomes a square, by shortening its longer side.
    Line2D withUniformBounds() const;
    constexpr Line2D translate(const Point2D& offset) const { return {point1 + offset, point2 + offset}; }
    friend constexpr Line2D operator+(const Line2D& a, const Point2D& b) { return a.translate(b); }
    friend constexpr Line2D operator-(const Line2D& a, const Point2D& b) { return a.translate(-b); }
    // Shorten the line at one end. If `subtrahend` is larger than the length, the line reverses its direction.
    Line2D cutEnd(double subtrahend) const { return {point1, point2 - angle().unitPoint() * subtrahend}; }
    Line2D cutStart(double subtrahend) const { return {point1 + angle().unitPoint() * subtrahend, point2}; }
    constexpr Point2D interpolate(ProportionF percentage) const { return point1.interpolate(point2, percentage); }
    Line2D transform(const Matrix2D& matrix) const { return {point1.transform(matrix), point2.transform(matrix)}; }
    Line2D fitIn(const Rectangle2D& rectangle) const { return {point1.fitIn(rectangle), point2.fitIn(rectangle)}; }
    Line2D fitIn(const TextQuad2D& quad) const;
    // Projects the point onto the infinite line. `ratio` is 0 at the first point and 1 at the second.
    constexpr Point2D project(const Point2D& point, double* ratio = nullptr) const
    {
        return point1 + (point - point1).project(asVector(), ratio);
    }

    bool operator==(const Line2D& other) const = default;

    QString toString() const;
};
