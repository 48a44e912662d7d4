#include <viewer/selection/TextSelectionLayer.h>

#include <drawing/Conversions.h>
#include <geometry/TextMarks.h>

void TextSelectionLayer::show(const TextSelectionArgs& selection)
{
    std::vector<TextQuad2D> quads;
    for (const auto& element : selection.elements())
        quads.push_back(element->quad());
    const auto old = std::exchange(_quads, std::move(quads));
    setBounds(selection.bounds());

    // Growing and shrinking leave the lines in the middle as they are.
    const auto [firstOld, firstNew] = std::ranges::mismatch(old, _quads);
    auto lastOld = old.end();
    auto lastNew = _quads.end();
    while (lastOld != firstOld && lastNew != firstNew && *std::prev(lastOld) == *std::prev(lastNew)) {
        --lastOld;
        --lastNew;
    }
    const auto repaint = [this](const TextQuad2D& quad) { apply(quad.bounds()); };
    std::for_each(firstOld, lastOld, repaint);
    std::for_each(firstNew, lastNew, repaint);
}

void TextSelectionLayer::drawTo(QPainter& painter, const Rectangle2D& targetBounds, double)
{
    TextSelection selection;
    selection.color = _color;
    for (const TextQuad2D& quad : _quads)
        if (quad.bounds().intersectsWith(targetBounds))
            selection.regions.push_back(quad);
    if (selection.regions.empty())
        return;
    selection.updateBounds();
    painter.setRenderHint(QPainter::Antialiasing);
    for (const auto& element : selection.draw()) {
        painter.setCompositionMode(toQt(element->blendMode));
        draw(painter, element);
    }
}
