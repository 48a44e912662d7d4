#include <viewer/pages/DocumentViewerGridLayer.h>

DocumentViewerGridLayer::DocumentViewerGridLayer(const IVectorGraphic& graphic)
{
    auto lines = graphic.draw();
    for (auto& line : lines)
        std::visit([](auto& element) { element.blendMode = BlendMode2D::Darken; }, line);
    update(std::move(lines), graphic.bounds);
}
