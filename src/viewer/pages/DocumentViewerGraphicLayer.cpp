#include <viewer/pages/DocumentViewerGraphicLayer.h>

DocumentViewerGraphicLayer::DocumentViewerGraphicLayer(std::shared_ptr<const IVectorGraphic> graphic)
    : _graphic(std::move(graphic))
{
    invalidate();
}

void DocumentViewerGraphicLayer::invalidate()
{
    auto elements = _graphic->draw();
    Rectangle2D bounds;
    for (const auto& element : elements)
        bounds = bounds.unite(element.computeBounds());
    update(std::move(elements), bounds);
}
