#pragma once

#include <geometry/IVectorGraphic.h>
#include <viewer/pages/DocumentViewerVectorLayer.h>

// Shows a vector graphic on a page, such as the line that is drawn to calibrate a scale.
class DocumentViewerGraphicLayer : public DocumentViewerVectorLayer {
public:
    explicit DocumentViewerGraphicLayer(std::shared_ptr<const IVectorGraphic> graphic);

    // Call it when the graphic has changed. `apply` then updates the screen.
    void invalidate();

private:
    std::shared_ptr<const IVectorGraphic> _graphic;
};
