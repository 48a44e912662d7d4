#pragma once

#include <geometry/IVectorElement2D.h>
#include <viewer/pages/IDocumentViewerLayer.h>

class DataAnnotationBase;

// Shapes on a page while they are being drawn.
class DocumentViewerVectorLayer : public IDocumentViewerLayer {
public:
    // Replaces the shapes. Call `apply` to update the screen.
    void update(std::vector<IVectorElement2D> elements, const Rectangle2D& bounds);
    // Shows an annotation as it will be on the page.
    void show(const DataAnnotationBase& record);

    void drawTo(QPainter& painter, const Rectangle2D& targetBounds, double targetScale) override;

private:
    std::vector<IVectorElement2D> _elements;
};
