#pragma once

#include <viewer/pages/IDocumentViewerLayer.h>

// The dashed rectangle that is shown while the user selects annotations or an area of the page.
class SelectionRectangleLayer : public IDocumentViewerLayer {
public:
    // `pageScale` is the size of a page unit on the screen. It is needed because the outline has the same width at any
    // zoom.
    explicit SelectionRectangleLayer(double pageScale) : _lineWidth(2 / pageScale) { }

    void show(const Rectangle2D& rectangle);

    void drawTo(QPainter& painter, const Rectangle2D& targetBounds, double targetScale) override;

private:
    double _lineWidth;
    Rectangle2D _rectangle;
};
