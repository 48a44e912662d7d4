#include <viewer/tools/TextSelectTool.h>

#include <document/TextSelector.h>
#include <viewer/pages/DocumentViewerPage.h>
#include <viewer/selection/SelectionColors.h>
#include <viewer/selection/TextSelectionLayer.h>

namespace {

// Tight lines overlap: in the middle of its own one, the pointer touches no other.
Point2D onItsLine(const IPdfTextElement& text, const Point2D& point)
{
    const auto letter = text.findNearestElement(point, TextElementType::Character);
    if (!letter || !letter->quad().contains(point))
        return point;
    const TextQuad2D quad = letter->quad();
    const Point2D up = (quad.point4 - quad.point1) / 2;
    return point + up * (1 - (point - quad.point1).dot(up) / up.dot(up));
}

} // namespace

bool TextSelectTool::processPointerMoved(const DocumentInput& move)
{
    const auto text = move.page() ? move.page()->content()->text() : nullptr;
    if (text && text->findElementAt(move.pagePoint(), TextElementType::Line))
        move.showCursor(Qt::IBeamCursor);
    return false;
}

std::shared_ptr<ITextBasedGraphic> TextSelectTool::createGraphic() const
{
    auto graphic = std::make_shared<TextSelection>();
    graphic->color = selectedTextColor;
    return graphic;
}

void TextSelectTool::onDragStarted(const Point2D&)
{
    viewer().selectNone();
    _layer = std::make_shared<TextSelectionLayer>(isEraser() ? TextSelectTool::createGraphic() : createGraphic());
    page()->attach(_layer);
}

void TextSelectTool::onDragUpdated(const Line2D& line, bool isConstrained)
{
    const auto& text = page()->content()->text();
    if (text && !_start)
        if (const auto nearest = text->findNearestElement(line.point1, TextElementType::Character))
            _start = nearest->caretStart();
    if (!_start)
        return;
    const auto granularity = isConstrained ? TextElementType::Word : TextElementType::Character;
    const Point2D end = onItsLine(*text, placeOnText(*text, line.point2));
    _selection = std::make_shared<const TextSelectionArgs>(
        text->createSelection({*_start, end}, TextElementType::Line, granularity));
    _layer->show(*_selection);
}

void TextSelectTool::onDragCompleted()
{
    const auto layer = std::exchange(_layer, nullptr);
    const auto selection = std::exchange(_selection, nullptr);
    _start.reset();
    if (!selection || selection->isEmpty())
        layer->clear();
    else if (isEraser())
        erase(selection, layer);
    else
        submit(selection, layer);
}

void TextSelectTool::onDragCanceled()
{
    std::exchange(_layer, nullptr)->clear();
    _selection.reset();
    _start.reset();
}

void TextSelectTool::submit(const Selection& selection, const Layer& layer)
{
    layer->clear();
    viewer().selectText(selection);
}

void TextSelectTool::erase(const Selection&, const Layer& layer)
{
    layer->clear(); // text itself cannot be erased
}

void TextSelectTool::eraseMarks(const Selection& selection, const Layer& layer, std::vector<PdfAnnotationType> kinds)
{
    layer->commit();
    eraseMarks(context(), document(), selection, layer, std::move(kinds)).forget();
}

Task<> TextSelectTool::eraseMarks(IAppContext& context, std::shared_ptr<ContextDoc> document, Selection selection,
    Layer layer, std::vector<PdfAnnotationType> kinds)
{
    try {
        co_await document->eraseTextMarks(selection->page(), selection->regions(), std::move(kinds));
    } catch (const std::exception&) {
        tellFailure(context, QStringLiteral("What you erased could not be deleted."));
    }
    layer->clear();
}
