#pragma once

#include <geometry/Circle2D.h>

#include <memory>
#include <QPainterPath>
#include <vector>

class IPdfAnnotation;
class IPdfDocument;

// Returns the outline of each shape in an annotation's appearance, in page coordinates. Returns an empty list if there
// is no appearance, or if it contains images. Callers then use the bounds of the annotation. Blocks while another
// thread uses the engine.
std::vector<QPainterPath> outlinesOf(IPdfDocument& document, const IPdfAnnotation& annotation);

// The area that the shapes of an annotation cover, simplified for fast hit testing.
class AnnotationArea {
public:
    explicit AnnotationArea(const std::vector<QPainterPath>& outlines);

    bool isEmpty() const { return _shapes.empty(); }
    Rectangle2D bounds() const;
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
