#include <viewer/selection/TextSelectionLayer.h>

#include <drawing/Conversions.h>

TextSelectionLayer::TextSelectionLayer(ColorComponents color) : _graphic(std::make_shared<TextSelection>())
{
    _graphic->color = color;
}

void TextSelectionLayer::show(const TextSelectionArgs& selection)
{
    const auto old = std::exchange(_quads, selection.regions());
    setBounds(_graphic->computeBounds(_quads));

    // Does not repaint unchanged lines at the start and at the end.
    const auto [firstOld, firstNew] = std::ranges::mismatch(old, _quads);
    auto lastOld = old.end();
    auto lastNew = _quads.end();
    while (lastOld != firstOld && lastNew != firstNew && *std::prev(lastOld) == *std::prev(lastNew)) {
        --lastOld;
        --lastNew;
    }
    const auto repaint = [this](const TextQuad2D& quad) { apply(boundsOf(quad)); };
    std::for_each(firstOld, lastOld, repaint);
    std::for_each(firstNew, lastNew, repaint);
}

void TextSelectionLayer::drawTo(QPainter& painter, const Rectangle2D& targetBounds, double)
{
    _graphic->regions.clear();
    for (const TextQuad2D& quad : _quads)
        if (boundsOf(quad).intersectsWith(targetBounds))
            _graphic->regions.push_back(quad);
    if (_graphic->regions.empty())
        return;
    // Adds a second line, because the waves of a squiggly underline are drawn differently for a single line.
    if (_graphic->regions.size() == 1 && _quads.size() > 1)
        _graphic->regions.push_back(_quads[_graphic->regions.front() == _quads.front() ? 1 : 0]);
    _graphic->updateBounds();
    painter.setRenderHint(QPainter::Antialiasing);
    for (const auto& element : _graphic->draw()) {
        painter.setCompositionMode(toQt(element->blendMode));
        draw(painter, element);
    }
}
