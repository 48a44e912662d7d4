#pragma once

#include <viewer/pages/IDocumentViewerLayer.h>

// The dashed rectangle by which something is selected on a page, or a place for it.
class SelectionRectangleLayer : public IDocumentViewerLayer {
public:
    // `pageScale` is the size of a page unit on the screen, where the line is always as wide.
    explicit SelectionRectangleLayer(double pageScale) : _lineWidth(2 / pageScale) { }

    void show(const Rectangle2D& rectangle);

    void drawTo(QPainter& painter, const Rectangle2D& targetBounds, double targetScale) override;

private:
    double _lineWidth;
    Rectangle2D _rectangle;
};
