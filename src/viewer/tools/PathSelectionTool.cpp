#include <viewer/tools/PathSelectionTool.h>

#include <document/DocumentExtensions.h>
#include <drawing/Conversions.h>
#include <viewer/pages/DocumentViewerPage.h>
#include <viewer/selection/SelectionColors.h>
#include <viewer/tools/TrailLayer.h>

PathSelectionTool::PathSelectionTool(IAppContext& context) : ToolPathBase(context)
{
    enableSelecting = false;
    QObject::connect(&_timer, &QTimer::timeout, &_timer, [this] { shorten(); });
}

void PathSelectionTool::start(const PointerInput& first)
{
    constexpr int restMs = 750; // delay before the trail starts to shrink
    if (!isAdding())
        viewer().selectNone();
    QPen pen(toQt(selectionOutlineColor), 2 / page()->scale());
    pen.setDashPattern({2, 3});
    pen.setCapStyle(Qt::FlatCap);
    _trail = std::make_shared<TrailLayer>(first.point, pen);
    page()->attach(_trail);
    _last = first.point;
    _timer.start(restMs);
}

void PathSelectionTool::apply(std::span<const PointerInput> inputs)
{
    _trail->add(inputs);
    std::vector<std::shared_ptr<IPdfElement>> crossed;
    for (const PointerInput& input : inputs) {
        for (const auto& annotation : page()->content()->findCrossed({_last, input.point}))
            if (isMarkup(annotation->type()) && !isTextReview(annotation->type()))
                crossed.push_back(annotation);
        _last = input.point;
    }
    if (auto* const selected = viewer().selectedAnnotations(); selected && !crossed.empty())
        selected->addRangeIfUnique(crossed);
}

// Long trails shrink faster. The newest segment stays while the pointer is down.
void PathSelectionTool::shorten()
{
    constexpr int frameMs = 16;
    _timer.start(frameMs);
    const std::size_t steps = frameMs * std::max<std::size_t>(1, _trail->length() / 100);
    if (_trail->length() > 1)
        _trail->shorten(std::min(steps, _trail->length() - 1));
}

void PathSelectionTool::reset()
{
    _timer.stop();
    if (const auto trail = std::exchange(_trail, nullptr))
        trail->clear();
}
