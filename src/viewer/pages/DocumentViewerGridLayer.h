#pragma once

#include <geometry/IVectorGraphic.h>
#include <viewer/pages/IDocumentViewerLayer.h>

#include <QPen>

// The lines of ruled or squared paper over a page. They only darken the page, so they never cover its content.
class DocumentViewerGridLayer : public IDocumentViewerLayer {
public:
    // Uses only the straight lines of the graphic.
    DocumentViewerGridLayer(const IVectorGraphic& graphic, const Matrix2D& toPage);

    void drawTo(QPainter& painter, const Rectangle2D& targetBounds, double targetScale) override;

private:
    struct Lines {
        QPen pen;
        std::vector<Line2D> lines; // in page coordinates
    };
    std::vector<Lines> _lines;
};
