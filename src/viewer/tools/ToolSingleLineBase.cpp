#include <viewer/tools/ToolSingleLineBase.h>

#include <viewer/pages/DocumentViewerPage.h>
#include <viewer/tools/EraserTool.h>

bool ToolSingleLineBase::processPointerPressed(const DocumentInput& press)
{
    if (_drag) { // a second pointer cancels the drag
        cancel();
        return false;
    }
    if (isBusy() || !canHandle(press))
        return false;
    _input = press;
    const bool isForEraser = !allowEraser && isEraser();
    _drag = isForEraser ? nullptr : press.captureDrag(true);
    if (!_drag) {
        _input.reset();
        return isForEraser && handOver(createEraser(), press);
    }

    _document = press.docEditor();
    _hasMoved = false;
    const auto update = [this](const DragGestureArgs& drag) {
        constexpr double tremor = 4; // device-independent pixels
        const Line2D line(drag.start, drag.current.point);
        _hasMoved = _hasMoved || line.length() * page()->scale() >= tremor;
        if (_hasMoved)
            onDragUpdated(line, enableConstraining && drag.current.isConstrained());
    };
    _events.push_back(_drag->dragDelta.subscribe(update));
    _events.push_back(_drag->dragCompleted.subscribe([this, update](const DragGestureArgs& drag) {
        if (!(drag.current.point == drag.previous)) // on some systems, only the release reports the final position
            update(drag);
        end(&ToolSingleLineBase::onDragCompleted);
    }));
    _events.push_back(_drag->dragCanceled.subscribe([this](const DragGestureArgs&) { cancel(); }));
    onDragStarted(press.pagePoint());
    return true;
}

void ToolSingleLineBase::cancel()
{
    ToolBase::cancel();
    if (_drag)
        end(&ToolSingleLineBase::onDragCanceled);
}

void ToolSingleLineBase::end(void (ToolSingleLineBase::*callback)())
{
    _events.clear();
    _drag.reset();
    (this->*callback)();
    _input.reset();
    _document.reset();
}
