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
    if (enableSelecting && press.isSelecting()) { // is not for drawing, whatever the tool
        auto selection = std::make_shared<RectangleSelectionTool>(context());
        selection->enableConstraining = false;
        return handOver(std::move(selection), press);
    }
    if (auto handler = determineHandler(press))
        return handOver(std::move(handler), press);
    _isBesidePages = !press.page();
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
            if (!_isBesidePages || !reachOtherPage(inputs))
                apply(inputs);
        });
    }));
    _events.push_back(_capture->ended.subscribe([this](const PointerInput& last) {
        run([&] {
            applyLastStep(last);
            end();
        });
        letGo();
    }));
    _events.push_back(_capture->canceled.subscribe([this] {
        if (_input->type() == PointerType::Touch && !_capture->isInterrupted()) // was a hand that rests
            return cancel();
        finishStroke(); // a dialog opened: what was drawn until then is kept
    }));
    run([&] { start(_capture->points().front()); });
    return true;
}

// Between two pages, the nearer one was taken: the line is for the one that it reaches.
bool ToolPathBase::reachOtherPage(std::span<const PointerInput> inputs)
{
    const auto onView = [&](const PointerInput& input) {
        return viewer().transformPagePointToDocViewPoint(input.point, page()->pageNumber());
    };
    std::shared_ptr<DocumentViewerPage> other;
    for (const PointerInput& input : inputs)
        if (!other)
            other = viewer().getPageFromDocViewPoint(onView(input));
    _isBesidePages = !other;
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

// Some systems tell where the pointer went last only with its release, which has no pressure any more.
void ToolPathBase::applyLastStep(PointerInput last)
{
    const auto& points = _capture->points();
    const PointerInput& before = points[points.size() - 2];
    last.pressure = before.pressure;
    if (!(last.point == before.point))
        apply({&last, 1});
}

// A path that breaks leaves neither a capture nor a preview behind.
template <class F> void ToolPathBase::run(F step)
{
    try {
        step();
    } catch (const std::exception&) {
        tellFailure(context(), QStringLiteral("What you drew could not be finished."));
        cancel();
    }
}

void ToolPathBase::finishStroke()
{
    ToolBase::finishStroke();
    if (_capture)
        run([&] { end(); });
    letGo();
}

void ToolPathBase::cancel()
{
    ToolBase::cancel();
    if (_capture)
        reset();
    letGo();
}

void ToolPathBase::letGo()
{
    _events.clear();
    _capture.reset();
    _input.reset();
    _document.reset();
}
