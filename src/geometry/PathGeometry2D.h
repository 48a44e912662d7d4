#pragma once

#include <geometry/Ellipse2D.h>
#include <geometry/Line2D.h>
#include <geometry/PathSegment2D.h>
#include <geometry/Polygon2D.h>
#include <geometry/TextQuad2D.h>

enum class FillRule2D : quint8 { EvenOdd = 0, Nonzero = 1 };

// A subpath: a start point and the segments that follow it.
struct PathFigure2D {
    // A closed figure has one more straight side, back to its start.
    bool isClosed = false;
    bool isFilled = false;
    Point2D startPoint;
    std::vector<PathSegment2D> segments;

    PathFigure2D() = default;
    explicit PathFigure2D(const Point2D& startPoint) : startPoint(startPoint) { }

    static PathFigure2D createQuad(const TextQuad2D& quad, bool isFilled);
    static PathFigure2D createRectangle(const Rectangle2D& rectangle, bool isFilled);
    static PathFigure2D createLine(const Line2D& line);
    static PathFigure2D createPolygon(const Polygon2D& polygon, bool isFilled);
    static PathFigure2D createEllipse(const Ellipse2D& ellipse, bool isFilled);
    // Omits points that are closer than `threshold` to the previous one.
    static PathFigure2D createAsLines(std::span<const Point2D> points, double threshold = 0);
    // A straight line to the second point, and a smooth curve from there on.
    static PathFigure2D createBezierSpline(std::span<const Point2D> points, double threshold = 0);

    void appendLine(const Point2D& point) { segments.emplace_back(LineSegment2D{point}); }
    void appendLine(double x, double y) { appendLine({x, y}); }
    void appendBezier(const Point2D& point, const Point2D& controlPoint1, const Point2D& controlPoint2);
    void appendBezier(const Point2D& point, const Point2D& controlPoint);
    void appendArc(
        const Point2D& point, double radiusX, double radiusY, Angle angle, RotationDirection direction, bool isLarge);
    void appendArc(const Point2D& point, double radius, RotationDirection direction, bool isLarge);
    void appendRectangle(const Rectangle2D& rectangle);
    void appendLines(std::span<const Point2D> points, double tolerance = 0);
    void appendBezierSpline(std::span<const Point2D> points, double tolerance = 0);

    const Point2D& endPoint() const { return segments.empty() ? startPoint : segments.back().point(); }
    quint32 lineCount() const { return count(PathSegmentType::Line); }
    quint32 arcCount() const { return count(PathSegmentType::Arc); }
    quint32 cubicBezierCount() const { return count(PathSegmentType::Bezier); }
    quint32 quadraticBezierCount() const { return count(PathSegmentType::QuadraticBezier); }
    std::vector<Point2D> getVertices() const;
    // Straight lines between the vertices. Curves are replaced by their chords, and the line that closes the figure is
    // omitted.
    std::vector<Line2D> getLines() const;

    PathFigure2D transform(const Matrix2D& matrix) const;
    // Removes details smaller than the tolerance, but keeps the end point.
    PathFigure2D reduce(double tolerance) const;
    Rectangle2D computeBounds(UFloat strokeThickness = 0) const;
    QString abbreviation() const;

    bool operator==(const PathFigure2D& other) const = default;

private:
    quint32 count(PathSegmentType type) const;
};

struct PathGeometry2D {
    // Limits the work for malformed files. More lines could not be distinguished on any page.
    static constexpr int maxLineCount = 10'000;

    FillRule2D fillRule = FillRule2D::EvenOdd;
    std::vector<PathFigure2D> figures;

    PathGeometry2D() = default;
    explicit PathGeometry2D(PathFigure2D figure) { figures.push_back(std::move(figure)); }
    // Parses the text that `abbreviation` returns, up to the first invalid command.
    explicit PathGeometry2D(QStringView abbreviated);

    quint64 lineCount() const { return sum(&PathFigure2D::lineCount); }
    quint64 arcCount() const { return sum(&PathFigure2D::arcCount); }
    quint64 cubicBezierCount() const { return sum(&PathFigure2D::cubicBezierCount); }
    quint64 quadraticBezierCount() const { return sum(&PathFigure2D::quadraticBezierCount); }

    PathGeometry2D clone(const Matrix2D& matrix) const;
    // Removes jitter from captured ink.
    PathGeometry2D reduce(double tolerance) const;
    // The path as "M0.00,0.00 L10.00,0.00 Z", independent of the locale.
    QString abbreviation() const;

    // Add lines at every multiple of the spacing, except on the edges of the bounds.
    void addVerticalLines(const Rectangle2D& bounds, double spacing);
    void addHorizontalLines(const Rectangle2D& bounds, double spacing);

    bool operator==(const PathGeometry2D& other) const = default;

private:
    quint64 sum(quint32 (PathFigure2D::*count)() const) const;
};
