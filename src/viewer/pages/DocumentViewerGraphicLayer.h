#pragma once

#include <geometry/IVectorGraphic.h>
#include <viewer/pages/DocumentViewerVectorLayer.h>

// Shows a graphic on a page: a selection of text, a scale to calibrate.
class DocumentViewerGraphicLayer : public IDocumentViewerLayer {
public:
    explicit DocumentViewerGraphicLayer(std::shared_ptr<const IVectorGraphic> graphic);

    // The graphic has changed.
    void invalidate();

    void drawTo(QPainter& painter, const Rectangle2D& targetBounds, double targetScale) override;

private:
    std::shared_ptr<const IVectorGraphic> _graphic;
    DocumentViewerVectorLayer _vectorLayer;
};
