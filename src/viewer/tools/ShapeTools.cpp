#include <viewer/tools/ShapeTools.h>

#include <document/DataShapes.h>
#include <numbers>
#include <viewer/pages/DocumentViewerPage.h>
#include <viewer/tools/EraserTool.h>

namespace {

constexpr ColorComponents noFill = 0;

Line2D squared(const Line2D& line, bool isConstrained)
{
    return isConstrained ? line.withUniformBounds() : line;
}

void restrictToRectangles(EraserTool& eraser, bool areCloudy)
{
    eraser.targetType = PdfAnnotationType::Rectangle;
    eraser.filter = [areCloudy](const IPdfAnnotation& annotation) {
        const auto* const rectangle = dynamic_cast<const IPdfRectangle*>(&annotation);
        return rectangle && rectangle->isCloudy() == areCloudy;
    };
}

} // namespace

std::shared_ptr<DataMarkupBase> LineTool::createData(
    const Line2D& line, bool isConstrained, const Measurement& measurement) const
{
    constexpr double interval = std::numbers::pi / 16;
    return DataLine::createNew(page()->page(), isConstrained ? line.snapTo(interval) : line, startStyle, endStyle,
        thickness(), color(), noFill, measurement);
}

void LineTool::restrictEraser(EraserTool& eraser) const
{
    eraser.targetType = PdfAnnotationType::Line;
}

std::shared_ptr<DataMarkupBase> RectangleTool::createData(
    const Line2D& line, bool isConstrained, const Measurement& measurement) const
{
    const Rectangle2D bounds = squared(line, isConstrained).toRectangle();
    if (measurement)
        return DataRectangle::createNewWithArea(page()->page(), bounds, thickness(), color(), noFill, measurement);
    return DataRectangle::createNew(page()->page(), bounds, thickness(), color(), noFill);
}

void RectangleTool::restrictEraser(EraserTool& eraser) const
{
    restrictToRectangles(eraser, false);
}

std::shared_ptr<DataMarkupBase> EllipseTool::createData(
    const Line2D& line, bool isConstrained, const Measurement&) const
{
    return DataEllipse::createFromLineDrag(squared(line, isConstrained), thickness(), color(), noFill);
}

void EllipseTool::restrictEraser(EraserTool& eraser) const
{
    eraser.targetType = PdfAnnotationType::Ellipse;
}

std::shared_ptr<DataMarkupBase> CloudTool::createData(const Line2D& line, bool isConstrained, const Measurement&) const
{
    return DataRectangle::createCloudFromLineDrag(squared(line, isConstrained), thickness(), color(), noFill);
}

void CloudTool::restrictEraser(EraserTool& eraser) const
{
    restrictToRectangles(eraser, true);
}
