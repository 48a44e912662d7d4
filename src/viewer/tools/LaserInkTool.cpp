#include <viewer/tools/LaserInkTool.h>

#include <drawing/Conversions.h>
#include <viewer/pages/DocumentViewerPage.h>
#include <viewer/tools/EraserTool.h>
#include <viewer/tools/TrailLayer.h>

LaserInkTool::LaserInkTool(IAppContext& context, std::shared_ptr<Tool> tool)
    : ToolPathBase(context), _tool(std::move(tool))
{
    _timer.setInterval(16);
    QObject::connect(&_timer, &QTimer::timeout, &_timer, [this] { shorten(); });
}

void LaserInkTool::start(const PointerInput& first)
{
    const QColor color = toQt(_tool->colorWithOpacity());
    const QPen pen(color, _tool->thickness.value(), Qt::SolidLine, Qt::RoundCap, Qt::RoundJoin);
    _current = std::make_shared<TrailLayer>(first.point, pen);
    page()->attach(_current);
    _beams.push_back(_current);
    _timer.start();
}

void LaserInkTool::apply(std::span<const PointerInput> inputs)
{
    _current->add(inputs);
}

void LaserInkTool::end()
{
    page()->release(*std::exchange(_current, nullptr));
}

void LaserInkTool::shorten()
{
    constexpr std::size_t steps = 4;
    std::erase_if(_beams, [this](const Beam& beam) {
        if (beam == _current)
            return false;
        beam->shorten(steps);
        if (beam->length() > 0)
            return false;
        beam->clear();
        return true;
    });
    if (_beams.empty())
        _timer.stop();
}

void LaserInkTool::reset()
{
    for (const Beam& beam : std::exchange(_beams, {}))
        beam->clear();
    _current.reset();
    _timer.stop();
}

void LaserInkTool::cancel()
{
    ToolPathBase::cancel();
    reset();
}

void LaserInkTool::onEraserCreated(EraserTool& eraser, bool)
{
    eraser.tool = _tool;
    eraser.useRelativeRadius = false;
}
