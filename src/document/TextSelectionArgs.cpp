#include <document/TextSelectionArgs.h>

#include <document/DocumentExtensions.h>

namespace {

// What ends between two selected elements: the whole parent, when the next element lies in another one.
TextElementType separatorLevel(const DocumentTextElement& previous, const DocumentTextElement& next)
{
    const auto parent = previous.parent();
    return parent && parent != next.parent() ? parent->type() : previous.type();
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
    geometry.fillRule = FillRule2D::Nonzero; // where lines overlap, the selection has no holes
    for (const auto& element : _elements)
        geometry.figures.push_back(PathFigure2D::createQuad(element->quad(), true));
    return geometry;
}

QString TextSelectionArgs::toString() const
{
    QString text;
    for (size_t i = 0; i < _elements.size(); ++i) {
        if (i > 0)
            pad(text, separatorLevel(*_elements[i - 1], *_elements[i]));
        _elements[i]->appendTo(text);
    }
    return text;
}
