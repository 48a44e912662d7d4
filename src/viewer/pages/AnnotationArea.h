#pragma once

#include <geometry/Circle2D.h>

#include <memory>
#include <QPainterPath>
#include <vector>

class IPdfAnnotation;
class IPdfDocument;

// Where the shapes of an annotation cover its page, each for itself. None when it has no drawing, or one that holds
// pictures: then its bounds count. Waits for the engine.
std::vector<QPainterPath> outlinesOf(IPdfDocument& document, const IPdfAnnotation& annotation);

// The same area, made for being touched: coarse, and searched at once however much ink it holds.
class AnnotationArea {
public:
    explicit AnnotationArea(const std::vector<QPainterPath>& outlines);

    bool isEmpty() const { return _shapes.empty(); }
    Rectangle2D bounds() const; // of all shapes together
    bool isTouchedBy(const Circle2D& circle) const;
    bool isCrossedBy(const Line2D& line) const;

private:
    using Ring = std::vector<Point2D>;
    struct Shape {
        Qt::FillRule fillRule;
        Rectangle2D bounds;
        std::vector<Ring> rings;

        bool contains(const Point2D& point) const;
    };

    std::vector<Shape> _shapes;
};
