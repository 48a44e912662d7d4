#pragma once

#include <geometry/IVectorGraphic.h>
#include <viewer/pages/DocumentViewerVectorLayer.h>

// Shows a graphic on a page: a selection of text, a scale to calibrate.
class DocumentViewerGraphicLayer : public DocumentViewerVectorLayer {
public:
    explicit DocumentViewerGraphicLayer(std::shared_ptr<const IVectorGraphic> graphic);

    // The graphic has changed; `apply` shows it.
    void invalidate();

private:
    std::shared_ptr<const IVectorGraphic> _graphic;
};
