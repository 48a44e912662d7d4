#pragma once

#include <geometry/LineArrow.h>
#include <viewer/tools/ToolShapeBase.h>

// Tools that draw a shape with a single drag.

class LineTool : public ToolShapeBase {
public:
    using ToolShapeBase::ToolShapeBase;

    LineEndStyle startStyle = LineEndStyle::None;
    LineEndStyle endStyle = LineEndStyle::None;

private:
    std::shared_ptr<DataMarkupBase> createData(
        const Line2D& line, bool isConstrained, const Measurement& measurement) const override;
    void restrictEraser(EraserTool& eraser) const override;
};

class RectangleTool : public ToolShapeBase {
public:
    using ToolShapeBase::ToolShapeBase;

private:
    std::shared_ptr<DataMarkupBase> createData(
        const Line2D& line, bool isConstrained, const Measurement& measurement) const override;
    void restrictEraser(EraserTool& eraser) const override;
};

class EllipseTool : public ToolShapeBase {
public:
    using ToolShapeBase::ToolShapeBase;

private:
    std::shared_ptr<DataMarkupBase> createData(
        const Line2D& line, bool isConstrained, const Measurement& measurement) const override;
    void restrictEraser(EraserTool& eraser) const override;
};

class CloudTool : public ToolShapeBase {
public:
    using ToolShapeBase::ToolShapeBase;

private:
    std::shared_ptr<DataMarkupBase> createData(
        const Line2D& line, bool isConstrained, const Measurement& measurement) const override;
    void restrictEraser(EraserTool& eraser) const override;
};
