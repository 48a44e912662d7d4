#pragma once

#include <geometry/IVectorGraphic.h>
#include <viewer/pages/DocumentViewerVectorLayer.h>

// The lines of the paper that the user lays under a page: they darken what is there, and never cover it.
class DocumentViewerGridLayer : public DocumentViewerVectorLayer {
public:
    explicit DocumentViewerGridLayer(const IVectorGraphic& graphic);
};
