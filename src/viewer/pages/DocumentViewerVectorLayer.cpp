#include <viewer/pages/DocumentViewerVectorLayer.h>

#include <algorithm>
#include <document/DataAnnotationBase.h>
#include <drawing/Conversions.h>

void DocumentViewerVectorLayer::update(std::vector<IVectorElement2D> elements, const Rectangle2D& bounds)
{
    _elements = std::move(elements);
    setBounds(bounds);
}

void DocumentViewerVectorLayer::show(const DataAnnotationBase& record)
{
    std::vector<IVectorElement2D> elements;
    std::ranges::copy(record.dataAppearance()->paths(), std::back_inserter(elements));
    std::ranges::copy(record.dataAppearance()->text(), std::back_inserter(elements)); // the label of a measurement
    update(std::move(elements), record.bounds());
    apply();
}

void DocumentViewerVectorLayer::drawTo(QPainter& painter, const Rectangle2D& targetBounds, double)
{
    if (!bounds().intersect(targetBounds).hasDimensions())
        return;
    painter.setRenderHint(QPainter::Antialiasing);
    for (const auto& element : _elements) {
        painter.setCompositionMode(toQt(element->blendMode));
        draw(painter, element);
    }
}
