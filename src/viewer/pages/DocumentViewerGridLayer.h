#pragma once

#include <geometry/IVectorGraphic.h>
#include <viewer/pages/IDocumentViewerLayer.h>

#include <QPen>

// The lines of the paper that the user lays under a page: they darken what is there, and never cover it.
class DocumentViewerGridLayer : public IDocumentViewerLayer {
public:
    // Of the graphic, only straight lines count.
    DocumentViewerGridLayer(const IVectorGraphic& graphic, const Matrix2D& toPage);

    void drawTo(QPainter& painter, const Rectangle2D& targetBounds, double targetScale) override;

private:
    struct Lines {
        QPen pen;
        std::vector<Line2D> lines; // on the page
    };
    std::vector<Lines> _lines;
};
