#include <document/TextSelectionArgs.h>

#include <document/DocumentExtensions.h>

namespace {

// Returns the largest unit of text that ends between two selected elements. Starts from their characters, because an
// element that was cut is not part of the tree.
TextElementType separatorLevel(const DocumentTextElement& previous, const DocumentTextElement& next)
{
    const DocumentTextElement* last = &previous;
    while (!last->children().empty())
        last = last->children().back().get();
    const DocumentTextElement* first = &next;
    while (!first->children().empty())
        first = first->children().front().get();

    TextElementType level = last->type();
    auto end = last->parent();
    auto begin = first->parent();
    while (end && begin && end != begin) {
        level = end->type();
        end = end->parent();
        begin = begin->parent();
    }
    return level;
}

} // namespace

Rectangle2D TextSelectionArgs::bounds() const
{
    Rectangle2D bounds;
    for (const auto& element : _elements)
        bounds = bounds.unite(element->quad());
    return bounds;
}

std::vector<TextQuad2D> TextSelectionArgs::regions() const
{
    std::vector<TextQuad2D> regions;
    for (const auto& element : _elements)
        regions.push_back(element->quad());
    return regions;
}

PathGeometry2D TextSelectionArgs::createGeometry() const
{
    PathGeometry2D geometry;
    geometry.fillRule = FillRule2D::Nonzero; // prevents holes where lines overlap
    for (const auto& element : _elements)
        geometry.figures.push_back(PathFigure2D::createQuad(element->quad(), true));
    return geometry;
}

QString TextSelectionArgs::toString() const
{
    QString text;
    for (size_t i = 0; i < _elements.size(); ++i) {
        const QString next = _elements[i]->toString();
        if (i > 0)
            pad(text, separatorLevel(*_elements[i - 1], *_elements[i]), next);
        text += next;
    }
    return text;
}
