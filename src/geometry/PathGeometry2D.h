#pragma once

#include <geometry/Ellipse2D.h>
#include <geometry/Line2D.h>
#include <geometry/PathSegment2D.h>
#include <geometry/Polygon2D.h>
#include <geometry/TextQuad2D.h>

enum class FillRule2D : quint8 { EvenOdd = 0, Nonzero = 1 };

// One outline or line of a path: a start point and the segments that lead on from it.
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
    // With a threshold, points closer than that to the one before them are left out.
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
    // From vertex to vertex; a curve counts as its chord, the closing side is left out.
    std::vector<Line2D> getLines() const;

    PathFigure2D transform(const Matrix2D& matrix) const;
    // The same figure without details smaller than the tolerance; its end point stays.
    PathFigure2D reduce(double tolerance) const;
    Rectangle2D computeBounds(UFloat strokeThickness = 0) const;
    QString abbreviation() const;

    bool operator==(const PathFigure2D& other) const = default;

private:
    quint32 count(PathSegmentType type) const;
};

// Any outline that is drawn on a page or written into a file.
struct PathGeometry2D {
    // More lines than this cannot be told apart on any page, but would keep the program busy on a forged one.
    static constexpr int maxLineCount = 10'000;

    FillRule2D fillRule = FillRule2D::EvenOdd;
    std::vector<PathFigure2D> figures;

    PathGeometry2D() = default;
    explicit PathGeometry2D(PathFigure2D figure) { figures.push_back(std::move(figure)); }
    // Reads what `abbreviation` wrote. What follows an unreadable command is left out.
    explicit PathGeometry2D(QStringView abbreviated);

    quint64 lineCount() const { return sum(&PathFigure2D::lineCount); }
    quint64 arcCount() const { return sum(&PathFigure2D::arcCount); }
    quint64 cubicBezierCount() const { return sum(&PathFigure2D::cubicBezierCount); }
    quint64 quadraticBezierCount() const { return sum(&PathFigure2D::quadraticBezierCount); }

    // The copy that the matrix maps.
    PathGeometry2D clone(const Matrix2D& matrix) const;
    // Strips the jitter from captured ink.
    PathGeometry2D reduce(double tolerance) const;
    // The form "M0.00,0.00 L10.00,0.00 Z", the same in every language.
    QString abbreviation() const;

    // Lines at every multiple of the spacing, none on the edges of the bounds themselves.
    void addVerticalLines(const Rectangle2D& bounds, double spacing);
    void addHorizontalLines(const Rectangle2D& bounds, double spacing);

    bool operator==(const PathGeometry2D& other) const = default;

private:
    quint64 sum(quint32 (PathFigure2D::*count)() const) const;
};
