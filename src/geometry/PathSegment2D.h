#pragma once

#include <geometry/Rectangle2D.h>

#include <variant>

enum class PathSegmentType : quint8 { Line = 0, Bezier = 1, QuadraticBezier = 2, Arc = 3 };

struct LineSegment2D {
    Point2D point;

    bool operator==(const LineSegment2D& other) const = default;
};

struct BezierSegment2D {
    Point2D point;
    Point2D controlPoint1;
    Point2D controlPoint2;

    bool operator==(const BezierSegment2D& other) const = default;
};

struct QuadraticBezierSegment2D {
    Point2D point;
    Point2D controlPoint;

    bool operator==(const QuadraticBezierSegment2D& other) const = default;
};

class Arc2D;

// An elliptical arc. PDF has no arcs: use `toArc(…).toCurves()` to convert it to Bézier curves.
struct ArcSegment2D {
    Point2D point;
    double radiusX = 0;
    double radiusY = 0;
    // Rotation of the ellipse.
    Angle angle;
    bool isLarge = false;
    // `Clockwise` means increasing angles, which is counterclockwise on a page, where y points up.
    RotationDirection direction = RotationDirection::CounterClockwise;

    Arc2D toArc(const Point2D& fromPoint) const;

    bool operator==(const ArcSegment2D& other) const = default;
};

// A segment of a figure. Its start is not stored, because it is the end of the previous segment. Functions that need
// the start take it as `fromPoint`.
class PathSegment2D : public std::variant<LineSegment2D, BezierSegment2D, QuadraticBezierSegment2D, ArcSegment2D> {
public:
    using variant::variant;

    PathSegmentType type() const { return static_cast<PathSegmentType>(index()); }
    const Point2D& point() const;

    PathSegment2D transform(const Matrix2D& matrix) const;
    Rectangle2D computeBounds(const Point2D& fromPoint, UFloat strokeThickness = 0) const;
    // Simplifies the segment: a curve whose bounds are smaller than the tolerance becomes a straight line. Returns
    // nothing for a line that is shorter than the tolerance.
    std::optional<PathSegment2D> reduce(const Point2D& fromPoint, double tolerance) const;

    QString abbreviation() const;
};
