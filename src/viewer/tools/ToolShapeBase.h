#pragma once

#include <context/tools/Tool.h>
#include <viewer/tools/MeasuringScale.h>
#include <viewer/tools/ToolSingleLineBase.h>

class DataMarkupBase;
class DocumentViewerVectorLayer;

// Draws one shape with each drag, and shows it as it will be on the page.
class ToolShapeBase : public ToolSingleLineBase {
public:
    ToolShapeBase(IAppContext& context, std::shared_ptr<Tool> tool)
        : ToolSingleLineBase(context), _tool(std::move(tool))
    {
    }

    bool useMeasurement = false; // the shape tells its length or area

protected:
    // The shape along that drag, drawn with the tool as it is now. `measurement` is null for one that does not measure.
    using Measurement = std::shared_ptr<const IPdfMeasure>;
    virtual std::shared_ptr<DataMarkupBase> createData(
        const Line2D& line, bool isConstrained, const Measurement& measurement) const = 0;
    // At the end of a pen, each tool erases its own kind only.
    virtual void limit(EraserTool& eraser) const = 0;

    UFloat thickness() const { return _tool->thickness.value(); }
    ColorComponents color() const { return _tool->ink(); }

private:
    void onEraserCreated(EraserTool& eraser, bool isEraseAll) override;
    void onDragStarted(const Point2D& start) override;
    void onDragUpdated(const Line2D& line, bool isConstrained) override;
    void onDragCompleted() override;
    void onDragCanceled() override;

    std::shared_ptr<Tool> _tool;
    MeasuringScale _scale;
    std::shared_ptr<DocumentViewerVectorLayer> _preview;
    std::shared_ptr<DataMarkupBase> _shape; // null until the pointer has moved
};
