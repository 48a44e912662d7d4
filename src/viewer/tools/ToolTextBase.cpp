#include <viewer/tools/ToolTextBase.h>

#include <document/TextSelector.h>
#include <viewer/pages/DocumentViewerPage.h>
#include <viewer/selection/SelectionColors.h>
#include <viewer/selection/TextSelectionLayer.h>

namespace {

// Distance in page units by which a line of text must be nearer to the pointer than the line above it to be chosen. The
// value is small, because adjacent lines often touch, and are then almost equally near.
constexpr double lineTolerance = 0.01;

// Moves the point to the vertical middle of the line of text under it. Otherwise, the selection could include an
// adjacent line, because the boxes of tightly spaced lines overlap.
Point2D centeredOnLine(const IPdfTextElement& text, const Point2D& point)
{
    const auto character = text.findNearestElement(point, TextElementType::Character, lineTolerance);
    if (!character || !character->quad().contains(point))
        return point;
    const TextQuad2D quad = character->quad();
    const Point2D up = (quad.point4 - quad.point1) / 2;
    return point + up * (1 - (point - quad.point1).dot(up) / up.dot(up));
}

// Whether the whole drag lies before or after the nearest text, for example on the notes of a score. Returns false for
// drags that go down beside several lines, because these select whole lines.
bool isBesideText(const IPdfTextElement& text, const Line2D& drag)
{
    const auto lineAt = [&](const Point2D& point) {
        return text.findNearestElement(point, TextElementType::Line, lineTolerance)->quad();
    };
    const auto [first, upright] = lineAt(drag.point1).normalize();
    const Rectangle2D last = lineAt(drag.point2).transform(upright).bounds();
    const Rectangle2D bounds = drag.transform(upright).toRectangle();
    const auto isBeside = [&](const Rectangle2D& line) {
        return bounds.minX() > line.maxX() || bounds.maxX() < line.minX();
    };
    const bool isSameRow = last.center().y > first.minY() && last.center().y < first.maxY();
    const bool selectsLines = !isSameRow && bounds.height() > bounds.width();
    return isBeside(first) && isBeside(last) && !selectsLines;
}

bool isBackwards(const TextSelectionArgs& selection)
{
    return !selection.elements().empty() && selection.correctedLine().point1 == selection.elements().back()->caretEnd();
}

} // namespace

bool ToolTextBase::processPointerMoved(const DocumentInput& move)
{
    const auto text = move.page() ? move.page()->content()->text() : nullptr;
    if (text && text->findElementAt(move.pagePoint(), TextElementType::Line))
        move.showCursor(Qt::IBeamCursor);
    return false;
}

std::shared_ptr<ITextBasedGraphic> ToolTextBase::createGraphic() const
{
    auto graphic = std::make_shared<TextSelection>();
    graphic->color = selectedTextColor;
    return graphic;
}

void ToolTextBase::onDragStarted(const Point2D&)
{
    viewer().selectNone();
    _layer = std::make_shared<TextSelectionLayer>(isEraser() ? ToolTextBase::createGraphic() : createGraphic());
    page()->attach(_layer);
}

// Returns where the selection can start (see `_start`), or nothing if the whole drag is far above or below the nearest
// text, for example on handwriting, or beside it, for example on the notes of a score.
std::optional<Line2D> ToolTextBase::findStart(const IPdfTextElement& text, const Line2D& drag) const
{
    constexpr double farthest = 40; // device-independent pixels
    const double pixel = 1 / page()->scale();
    const auto character = text.findNearestElement(drag.point1, TextElementType::Character, lineTolerance);
    if (!character)
        return std::nullopt;
    const auto [box, upright] = character->quad().normalize();
    const Rectangle2D dragBounds = drag.transform(upright).toRectangle();
    const bool isFar =
        dragBounds.minY() > box.maxY() + farthest * pixel || dragBounds.maxY() < box.minY() - farthest * pixel;
    if (isFar || isBesideText(text, drag))
        return std::nullopt;
    // A backward selection excludes the nearest character if that is a space, or if the drag starts in the margin
    // before it. A forward selection excludes a space if the drag starts in its second half, and the last character of
    // a line if the drag starts after it.
    const bool isBlank = character->toString().trimmed().isEmpty();
    const double x = drag.point1.transform(upright).x;
    const auto line = text.findNearestElement(drag.point1, TextElementType::Line, lineTolerance);
    const bool isAfterLine = x > box.maxX() && character->caretEnd() == line->caretEnd();
    const bool skipsForward = isAfterLine || (isBlank && x > box.center().x);
    const bool skipsBackward = isBlank || x < box.minX();
    return Line2D(skipsForward ? character->caretEnd() : character->caretStart(),
        skipsBackward ? character->caretStart() : character->caretEnd());
}

void ToolTextBase::onDragUpdated(const Line2D& line, bool isConstrained)
{
    const auto& text = page()->content()->text();
    if (text && !_start)
        _start = findStart(*text, line);
    if (!_start)
        return;
    const auto granularity = isConstrained ? TextElementType::Word : TextElementType::Character;
    const Point2D end = centeredOnLine(*text, clampToText(*text, line.point2));
    const auto select = [&](const Point2D& start) {
        return std::make_shared<const TextSelectionArgs>(
            text->createSelection({start, end}, TextElementType::Line, granularity));
    };
    _selection = select(_start->point2);
    if (!isBackwards(*_selection))
        _selection = select(_start->point1);
    _layer->show(*_selection);
}

void ToolTextBase::onDragCompleted()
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

void ToolTextBase::onDragCanceled()
{
    std::exchange(_layer, nullptr)->clear();
    _selection.reset();
    _start.reset();
}

void ToolTextBase::submit(const Selection& selection, const Layer& layer)
{
    layer->clear();
    viewer().selectText(selection);
}

void ToolTextBase::erase(const Selection&, const Layer& layer)
{
    layer->clear(); // text itself cannot be erased
}

void ToolTextBase::eraseMarks(const Selection& selection, const Layer& layer, std::vector<PdfAnnotationType> kinds)
{
    layer->commit();
    eraseMarks(context(), document(), selection, layer, std::move(kinds)).forget();
}

Task<> ToolTextBase::eraseMarks(IAppContext& context, std::shared_ptr<ContextDoc> document, Selection selection,
    Layer layer, std::vector<PdfAnnotationType> kinds)
{
    try {
        co_await document->eraseTextMarkup(selection->page(), selection->regions(), std::move(kinds));
    } catch (const std::exception&) {
        notifyFailure(context, QStringLiteral("The annotations could not be erased."));
    }
    layer->clear();
}
