#include <viewer/tools/ToolShapeBase.h>

#include <context/IAppContext.h>
#include <context/settings/ISettings.h>
#include <document/DataAnnotationBase.h>
#include <viewer/pages/DocumentViewerPage.h>
#include <viewer/tools/EraserTool.h>

void ToolShapeBase::onDragStarted(const Point2D& start)
{
    if (useMeasurement)
        _scale.begin(page(), start, context().settings().isMetric.value());
    _preview = page()->activatePath();
}

void ToolShapeBase::onDragUpdated(const Line2D& line, bool isConstrained)
{
    const Measurement measurement = useMeasurement ? _scale.findOrAddScale() : nullptr;
    if (useMeasurement && !measurement)
        return;
    _shape = createData(line, isConstrained, measurement);
    _preview->show(*_shape);
}

void ToolShapeBase::onDragCompleted()
{
    const auto preview = std::exchange(_preview, nullptr);
    const auto shape = std::exchange(_shape, nullptr);
    if (!shape || !shape->bounds().hasDimensions())
        return preview->clear();
    shape->setPage(page()->page());
    addAndSelect(viewer(), preview, shape->id(), [shape] { return shape; });
}

void ToolShapeBase::onDragCanceled()
{
    std::exchange(_preview, nullptr)->clear();
    _shape.reset();
}

void ToolShapeBase::onEraserCreated(EraserTool& eraser, bool isEraseAll)
{
    eraser.tool = _tool;
    if (!isEraseAll)
        restrictEraser(eraser);
}
