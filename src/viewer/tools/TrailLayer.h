#pragma once

#include <viewer/pages/IDocumentViewerLayer.h>

#include <deque>
#include <QPen>
#include <span>

struct PointerInput;

// A line that follows the pointer over a page, and can be shortened from its start.
class TrailLayer : public IDocumentViewerLayer {
public:
    TrailLayer(const Point2D& start, QPen pen) : _points{start}, _pen(std::move(pen)) { }

    std::size_t length() const { return _points.size() - 1; } // number of line segments
    void add(std::span<const PointerInput> inputs);
    void shorten(std::size_t steps);

    void drawTo(QPainter& painter, const Rectangle2D& targetBounds, double targetScale) override;

private:
    Rectangle2D boundsOf(std::size_t first, std::size_t last) const;

    std::deque<Point2D> _points;
    QPen _pen;
};
