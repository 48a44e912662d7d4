#include <viewer/tools/ToolMultiLineBase.h>

#include <numbers>
#include <viewer/pages/DocumentViewerPage.h>
#include <viewer/tools/EraserTool.h>

bool ToolMultiLineBase::processPointerPressed(const DocumentInput& press)
{
    endOnLostPage(press.viewer());
    if (!canHandle(press, true) || !press.page()->isDrawReady())
        return false;
    if (_last && press.page() != _last->page())
        return false;
    if (press.isEraser() && _last) {
        cancel();
        return true;
    }
    if (press.isEraser() && !allowEraser)
        return handOver(createEraser(), press);

    const bool isFirst = !_last;
    _last = isFirst ? press : snapped(press);
    const Point2D point = _lastPoint = _last->pagePoint();
    if (isFirst) {
        press.viewer().selectNone(); // its frame would take the corners that lie within
        onStarted(press.docEditor(), press.page(), point);
    } else
        onPointAdded(point);
    return true;
}

bool ToolMultiLineBase::processPointerMoved(const DocumentInput& move)
{
    endOnLostPage(move.viewer());
    if (!_last || move.type() == PointerType::Touch)
        return false;
    onHovering(snapped(move).pagePoint());
    return true;
}

void ToolMultiLineBase::cancel()
{
    ToolBase::cancel();
    if (!_last)
        return;
    onCancel();
    reset();
}

// From one point to the next, the document may be closed or the page deleted.
void ToolMultiLineBase::endOnLostPage(const DocumentViewer& viewer)
{
    if (_last && viewer.getPage(_last->page()->pageNumber()) != _last->page())
        cancel();
}

DocumentInput ToolMultiLineBase::snapped(const DocumentInput& input) const
{
    constexpr double interval = std::numbers::pi / 8;
    const Point2D place = input.viewer().transformPagePointToDocViewPoint(_lastPoint, _last->page()->pageNumber());
    return _last->withPoint(place).snapInput(input, interval, true);
}
