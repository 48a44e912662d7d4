#pragma once

#include <geometry/IVectorGraphic.h>
#include <viewer/pages/DocumentViewerVectorLayer.h>

// Shows a vector graphic on a page, such as the line that is drawn to calibrate a scale.
class DocumentViewerGraphicLayer : public DocumentViewerVectorLayer {
public:
    explicit DocumentViewerGraphicLayer(std::shared_ptr<const IVectorGraphic> graphic);

    // Redraws the graphic after a change. Call `apply` to update the screen.
    void invalidate();

private:
    std::shared_ptr<const IVectorGraphic> _graphic;
};
