#include <viewer/tools/RectangleSelectionTool.h>

#include <document/DocumentExtensions.h>
#include <viewer/pages/DocumentViewerPage.h>
#include <viewer/tools/SelectionRectangleLayer.h>

namespace {

PageContent::Annotations markupAmong(PageContent::Annotations found)
{
    std::erase_if(found, [](const auto& annotation) { return !isMarkup(annotation->type()); });
    return found;
}

// Widens the search step by step, because a tap may miss a small target.
PageContent::Annotations findNearest(const PageContent& content, const Point2D& point)
{
    for (const double radius : {1, 4, 10}) // page units
        if (auto found = markupAmong(content.findTouched({point, radius})); !found.empty())
            return found;
    return {};
}

} // namespace

void RectangleSelectionTool::onDragStarted(const Point2D& start)
{
    _bounds = {start, start};
    _outline = std::make_shared<SelectionRectangleLayer>(page()->scale());
    page()->attach(_outline);
}

void RectangleSelectionTool::onDragUpdated(const Line2D& line, bool isConstrained)
{
    _bounds = (isConstrained ? line.withUniformBounds() : line).toRectangle();
    _outline->show(_bounds);
}

void RectangleSelectionTool::onDragCompleted()
{
    onBoundsCreated(std::exchange(_outline, nullptr), _bounds);
}

void RectangleSelectionTool::onDragCanceled()
{
    std::exchange(_outline, nullptr)->clear();
}

void RectangleSelectionTool::onBoundsCreated(const Outline& outline, const Rectangle2D& bounds)
{
    outline->clear();
    const auto& content = *page()->content();
    const auto found =
        bounds.hasDimensions() ? markupAmong(content.findInside(bounds)) : findNearest(content, bounds.center());
    select({found.begin(), found.end()});
}

void RectangleSelectionTool::select(std::vector<std::shared_ptr<IPdfElement>> elements)
{
    auto* const selected = viewer().selectedAnnotations();
    if (!selected)
        return;
    if (isAdding())
        return selected->addRangeIfUnique(elements);
    viewer().selectNone();
    selected->addRange(std::move(elements));
}
