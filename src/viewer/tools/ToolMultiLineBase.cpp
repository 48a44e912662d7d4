#include <viewer/tools/ToolMultiLineBase.h>

#include <numbers>
#include <viewer/pages/DocumentViewerPage.h>
#include <viewer/tools/EraserTool.h>

bool ToolMultiLineBase::processPointerPressed(const DocumentInput& press)
{
    if (_finger) { // a second finger scrolls or zooms, so the first one sets no point
        dropFinger();
        return false;
    }
    cancelIfPageIsGone(press.viewer());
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
    if (press.type() == PointerType::Touch)
        return captureFinger(press);
    addPoint(press);
    return true;
}

// A finger sets its point when it is lifted, because a second finger may follow to scroll or zoom.
bool ToolMultiLineBase::captureFinger(const DocumentInput& finger)
{
    _finger = finger.captureDrag(true);
    if (!_finger)
        return false;
    _fingerEvents.push_back(_finger->dragCompleted.subscribe([this, finger](const DragGestureArgs&) {
        dropFinger();
        if (finger.viewer().getPage(finger.page()->pageNumber()) == finger.page()) // the page still exists
            addPoint(finger);
    }));
    _fingerEvents.push_back(_finger->dragCanceled.subscribe([this](const DragGestureArgs&) { dropFinger(); }));
    return true;
}

void ToolMultiLineBase::dropFinger()
{
    _fingerEvents.clear();
    _finger.reset();
}

void ToolMultiLineBase::addPoint(const DocumentInput& press)
{
    const bool isFirst = !_last;
    _last = isFirst ? press : snapped(press);
    const Point2D point = _lastPoint = _last->pagePoint();
    if (isFirst) {
        press.viewer().selectNone(); // the selection frame would take the clicks inside it
        onStarted(press.docEditor(), press.page(), point);
    } else
        onPointAdded(point);
}

bool ToolMultiLineBase::processPointerMoved(const DocumentInput& move)
{
    cancelIfPageIsGone(move.viewer());
    if (!_last || move.type() == PointerType::Touch)
        return false;
    onHovering(snapped(move).pagePoint());
    return true;
}

void ToolMultiLineBase::cancel()
{
    ToolBase::cancel();
    dropFinger();
    if (!_last)
        return;
    onCancel();
    reset();
}

// Cancels the shape if its document was closed or its page deleted between two clicks.
void ToolMultiLineBase::cancelIfPageIsGone(const DocumentViewer& viewer)
{
    if (_last && viewer.getPage(_last->page()->pageNumber()) != _last->page())
        cancel();
}

DocumentInput ToolMultiLineBase::snapped(const DocumentInput& input) const
{
    constexpr double interval = std::numbers::pi / 8;
    const Point2D lastPoint = input.viewer().transformPagePointToDocViewPoint(_lastPoint, _last->page()->pageNumber());
    return _last->withPoint(lastPoint).snapInput(input, interval, true);
}
