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

// A piece of an ellipse. Painters and PDF content know no arcs: `toArc(…).toCurves()` gives them what they can draw.
struct ArcSegment2D {
    Point2D point;
    double radiusX = 0;
    double radiusY = 0;
    // How far the ellipse is turned.
    Angle angle;
    bool isLarge = false;
    // `Clockwise` is the way of growing angles, so on a page, where y points up, it runs counter-clockwise.
    RotationDirection direction = RotationDirection::CounterClockwise;

    Arc2D toArc(const Point2D& fromPoint) const;

    bool operator==(const ArcSegment2D& other) const = default;
};

// One piece of a figure. It ends at its own point and starts where the piece before it ended, which every operation
// that needs it takes as `fromPoint`.
class PathSegment2D : public std::variant<LineSegment2D, BezierSegment2D, QuadraticBezierSegment2D, ArcSegment2D> {
public:
    using variant::variant;

    PathSegmentType type() const { return static_cast<PathSegmentType>(index()); }
    const Point2D& point() const;

    PathSegment2D transform(const Matrix2D& matrix) const;
    Rectangle2D computeBounds(const Point2D& fromPoint, UFloat strokeThickness = 0) const;
    // What is left where details smaller than the tolerance do not count: the segment, a line, or nothing.
    std::optional<PathSegment2D> reduce(const Point2D& fromPoint, double tolerance) const;

    QString abbreviation() const;
};
