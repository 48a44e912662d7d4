#include <viewer/tools/PenToolPressure.h>

#include <context/IAppContext.h>
#include <context/settings/ISettings.h>
#include <drawing/Conversions.h>
#include <viewer/pages/DocumentViewerPage.h>
#include <viewer/tools/EraserTool.h>
#include <viewer/tools/PenTool.h>

namespace {

constexpr double minimumDotWidth = 2.5; // in page units; otherwise, dots with little pressure would be invisible

} // namespace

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
    _smoother.emplace(first, page()->scale(), page()->resolution());
    _first = first;
    paint(_ink->start(first));
}

void PenToolPressure::apply(std::span<const PointerInput> inputs)
{
    _ink->strokeThickness = tool()->thickness.value();
    paint(_ink->apply(_smoother->add(inputs)));
    paint(_ink->preview(_smoother->provisionalEnd()), Duration::Temporary);
}

// Whether the pen has hardly moved since it was set down.
bool PenToolPressure::isDot() const
{
    const Rectangle2D extent = _ink->polyline().computeBounds();
    return std::max(extent.width(), extent.height()) < thickness() / 4;
}

void PenToolPressure::end()
{
    if (isBlank())
        return reset();
    paint(_ink->apply(_smoother->provisionalEnd()));
    const float smallestPressure = std::min(1.0, minimumDotWidth / thickness());
    if (isDot() && _first.pressure < smallestPressure) {
        _first.pressure = smallestPressure;
        paint(_ink->apply({&_first, 1}));
    }
    // Tolerance for simplifying the outline. It is too small to be seen, even if the page is magnified later.
    const double detail = std::min(0.02, thickness() / 20.0) / std::max(1.0, page()->scale());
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
