#include <viewer/tools/ToolPathBase.h>

#include <viewer/pages/DocumentViewerPage.h>
#include <viewer/tools/EraserTool.h>
#include <viewer/tools/RectangleSelectionTool.h>

bool ToolPathBase::processPointerPressed(const DocumentInput& press)
{
    if (isBusy() || !canHandle(press))
        return false;
    if (enableEraser && press.isEraser())
        return handOver(createEraser(), press);
    if (enableSelecting && press.isSelecting()) {
        auto selection = std::make_shared<RectangleSelectionTool>(context());
        selection->enableConstraining = false;
        return handOver(std::move(selection), press);
    }
    if (auto handler = determineHandler(press))
        return handOver(std::move(handler), press);
    _isOutsidePages = !press.page();
    return begin(press);
}

bool ToolPathBase::begin(const DocumentInput& press)
{
    _capture = press.capturePath(true);
    if (!_capture)
        return false;
    _capture->usePrecision = isPrecise;
    _input = press;
    _document = press.docEditor();
    _events.push_back(_capture->pointsAdded.subscribe([this](std::span<const PointerInput> inputs) {
        run([&] {
            if (!_isOutsidePages || !moveToEnteredPage(inputs))
                apply(inputs);
        });
    }));
    _events.push_back(_capture->ended.subscribe([this](const PointerInput& last) {
        run([&] {
            applyLastStep(last);
            end();
        });
        resetGesture();
    }));
    _events.push_back(_capture->canceled.subscribe([this] {
        // A touch is discarded if it turns out to be a resting palm or the start of a pinch. In all other cases, the
        // stroke was interrupted, for example by a dialog. What was drawn until then is kept.
        if (_input->type() == PointerType::Touch && !_capture->isInterrupted())
            return cancel();
        finishStroke();
    }));
    run([&] { start(_capture->points().front()); });
    return true;
}

// A stroke that starts next to the pages is first assigned to the nearest one. If it then reaches a different page,
// moves the whole stroke there and returns true.
bool ToolPathBase::moveToEnteredPage(std::span<const PointerInput> inputs)
{
    const auto onView = [&](const PointerInput& input) {
        return viewer().transformPagePointToDocViewPoint(input.point, page()->pageNumber());
    };
    std::shared_ptr<DocumentViewerPage> other;
    for (const PointerInput& input : inputs)
        if (!other)
            other = viewer().getPageFromDocViewPoint(onView(input));
    _isOutsidePages = !other;
    if (!other || other == page())
        return false;
    std::vector<PointerInput> path = _capture->points();
    for (PointerInput& input : path)
        input.point = viewer().transformDocViewPointToPagePoint(onView(input), other->pageNumber());
    const DocumentInput press = _input->withPage(other);
    cancel();
    if (begin(press))
        apply(path);
    return true;
}

// Adds the position of the release, because on some systems only the release reports the final position. A release has
// no pressure, so the previous value is used.
void ToolPathBase::applyLastStep(PointerInput last)
{
    const auto& points = _capture->points();
    const PointerInput& before = points[points.size() - 2];
    last.pressure = before.pressure;
    if (!(last.point == before.point))
        apply({&last, 1});
}

// Runs one step of the gesture. If it throws, cancels the gesture, so that neither the pointer capture nor the preview
// is left behind.
template <class F> void ToolPathBase::run(F step)
{
    try {
        step();
    } catch (const std::exception&) {
        notifyFailure(context(), QStringLiteral("What you drew could not be finished."));
        cancel();
    }
}

void ToolPathBase::finishStroke()
{
    ToolBase::finishStroke();
    if (_capture)
        run([&] { end(); });
    resetGesture();
}

void ToolPathBase::cancel()
{
    ToolBase::cancel();
    if (_capture)
        reset();
    resetGesture();
}

void ToolPathBase::resetGesture()
{
    _events.clear();
    _capture.reset();
    _input.reset();
    _document.reset();
}
