#pragma once

#include <context/tools/Tool.h>
#include <viewer/tools/MeasuringScale.h>
#include <viewer/tools/ToolSingleLineBase.h>

class DataMarkupBase;
class DocumentViewerVectorLayer;

// Base class of tools that draw one shape per drag. The preview looks like the final annotation.
class ToolShapeBase : public ToolSingleLineBase {
public:
    ToolShapeBase(IAppContext& context, std::shared_ptr<Tool> tool)
        : ToolSingleLineBase(context), _tool(std::move(tool))
    {
    }

    bool useMeasurement = false; // label the shape with its length or area

protected:
    // Creates the shape for a drag, with the current settings of the tool. `measurement` is null unless
    // `useMeasurement` is set.
    using Measurement = std::shared_ptr<const IPdfMeasure>;
    virtual std::shared_ptr<DataMarkupBase> createData(
        const Line2D& line, bool isConstrained, const Measurement& measurement) const = 0;
    // Restricts the eraser end of a pen to the kind of shape that this tool draws.
    virtual void restrictEraser(EraserTool& eraser) const = 0;

    UFloat thickness() const { return _tool->thickness.value(); }
    ColorComponents color() const { return _tool->colorWithOpacity(); }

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
