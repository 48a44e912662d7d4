#include <viewer/tools/PanTool.h>

bool PanTool::processPointerPressed(const DocumentInput& press)
{
    cancel();
    if (press.type() == PointerType::Touch || press.isSelecting())
        return false;
    _drag = press.captureDrag(false);
    if (!_drag)
        return false;
    _events.push_back(_drag->dragDelta.subscribe([viewer = &press.viewer()](const DragGestureArgs& drag) {
        constexpr double shiftSpeed = 25;
        const double speed = drag.current.modifiers & Qt::ShiftModifier ? shiftSpeed : 1;
        viewer->setScrollOffset(viewer->scrollOffset() - drag.delta() * viewer->dpiScaleFactor() * speed);
    }));
    _events.push_back(_drag->dragCompleted.subscribe([this](const DragGestureArgs&) { cancel(); }));
    _events.push_back(_drag->dragCanceled.subscribe([this](const DragGestureArgs&) { cancel(); }));
    return true;
}

void PanTool::cancel()
{
    _events.clear();
    _drag.reset();
}
