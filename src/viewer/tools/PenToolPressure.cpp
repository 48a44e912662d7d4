#include <viewer/tools/PenToolPressure.h>

#include <context/IAppContext.h>
#include <context/settings/ISettings.h>
#include <drawing/Conversions.h>
#include <numbers>
#include <viewer/pages/DocumentViewerPage.h>
#include <viewer/tools/EraserTool.h>
#include <viewer/tools/PenTool.h>

PenToolPressure::PenToolPressure(IAppContext& context, std::shared_ptr<Tool> tool, bool isHighlightMode)
    : PenToolBase(context, std::move(tool), isHighlightMode),
      _fingerPen(std::make_shared<PenTool>(context, this->tool(), isHighlightMode))
{
}

std::shared_ptr<ToolBase> PenToolPressure::determineHandler(const DocumentInput& press)
{
    return press.type() == PointerType::Touch ? _fingerPen : nullptr;
}

void PenToolPressure::start(const PointerInput& first)
{
    activateSurface();
    _ink = std::make_shared<BlobInk>(createInk());
    _ink->enablePressure = first.type == PointerType::Pen && context().settings().enablePressureSensitiveInk.value();
    _last = first;
    _lastStep = {};
    _curvature = 0;
    paint(_ink->start(first));
}

void PenToolPressure::apply(std::span<const PointerInput> inputs)
{
    std::vector<PointerInput> path;
    for (const PointerInput& input : inputs) {
        addArc(path, input);
        path.push_back(input);
    }
    _ink->strokeThickness = tool()->thickness.value();
    paint(_ink->apply(path));
}

// The readings of a quick pen lie far apart: the way between them bends as the last ones did. One bend alone is a
// corner, and no curve yet.
void PenToolPressure::addArc(std::vector<PointerInput>& path, const PointerInput& next)
{
    constexpr double corner = std::numbers::pi / 3;
    constexpr double precision = 0.05; // view units
    if (next.point == _last.point)
        return;
    const PointerInput from = std::exchange(_last, next);
    const Point2D before = std::exchange(_lastStep, next.point - from.point);
    const double length = _lastStep.length();
    const double turn = before.isOrigin() ? 0 : Angle::fromVectors(before, _lastStep).radians;
    const double curvature = std::abs(turn) < corner ? 2 * turn / (before.length() + length) : 0;
    const double curvatureBefore = std::exchange(_curvature, curvature);
    if (curvature * curvatureBefore <= 0)
        return;

    const double bend = std::copysign(std::min(std::abs(curvature), std::abs(curvatureBefore)), curvature) * length / 2;
    const double height = std::abs(bend) * length / 4;
    const double steps = std::ceil(std::sqrt(height * page()->scale() / precision));
    for (int i = 1; i < steps; ++i) {
        const double share = i / steps;
        PointerInput& between = path.emplace_back(next);
        between.point = from.point + _lastStep.rotate(bend * (share - 1)) * (std::sin(bend * share) / std::sin(bend));
        between.pressure = std::lerp(from.pressure, next.pressure, static_cast<float>(share));
    }
}

void PenToolPressure::end()
{
    if (isBlank())
        return reset();
    // Smaller things are jitter; but neither a fine line nor what was drawn large must become angular.
    const double detail = std::min(0.1, thickness() / 20.0) / std::max(1.0, page()->scale());
    submit([ink = std::exchange(_ink, nullptr), detail] {
        const QPainterPath outline = ink->end();
        return Ink{
            toPortable(outline).reduce(detail), 0, ink->polyline().reduce(detail), toPortable(outline.boundingRect())};
    });
}

void PenToolPressure::onEraserCreated(EraserTool& eraser, bool isEraseAll)
{
    PenToolBase::onEraserCreated(eraser, isEraseAll);
    eraser.tool = tool();
    eraser.useRelativeRadius = false;
}
