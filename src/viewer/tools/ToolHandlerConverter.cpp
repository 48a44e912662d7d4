#include <viewer/tools/ToolHandlerConverter.h>

#include <framework/Failures.h>
#include <viewer/tools/BookmarkTool.h>
#include <viewer/tools/CalibrationTool.h>
#include <viewer/tools/EraserTool.h>
#include <viewer/tools/LaserInkTool.h>
#include <viewer/tools/NoteInsertTool.h>
#include <viewer/tools/PanTool.h>
#include <viewer/tools/PathSelectionTool.h>
#include <viewer/tools/PenToolPressure.h>
#include <viewer/tools/PolygonTool.h>
#include <viewer/tools/ShapeTools.h>
#include <viewer/tools/SignatureTool.h>
#include <viewer/tools/TextInsertTool.h>
#include <viewer/tools/TextReviewTools.h>
#include <viewer/tools/TextSelectTool.h>

namespace {

std::shared_ptr<LineTool> createLineTool(
    IAppContext& context, const std::shared_ptr<Tool>& tool, LineEndStyle startStyle, LineEndStyle endStyle)
{
    auto line = std::make_shared<LineTool>(context, tool);
    line->startStyle = startStyle;
    line->endStyle = endStyle;
    return line;
}

} // namespace

std::shared_ptr<IDocumentHandler> ToolHandlerConverter::convert(const std::shared_ptr<Tool>& tool) const
{
    switch (tool->type) {
    case ToolType::Pen1:
    case ToolType::Pen2:
        return std::make_shared<PenToolPressure>(_context, tool);
    case ToolType::Pan:
        return std::make_shared<PanTool>(_context);
    case ToolType::Eraser:
        return std::make_shared<EraserTool>(_context, tool);
    case ToolType::ShapeLine:
        return createLineTool(_context, tool, LineEndStyle::None, LineEndStyle::None);
    case ToolType::ShapeArrow:
        return createLineTool(_context, tool, LineEndStyle::None, LineEndStyle::ArrowOpen);
    case ToolType::ShapeRectangle:
        return std::make_shared<RectangleTool>(_context, tool);
    case ToolType::ShapeRectangleCloud:
        return std::make_shared<CloudTool>(_context, tool);
    case ToolType::ShapeEllipse:
        return std::make_shared<EllipseTool>(_context, tool);
    case ToolType::ShapePolygon:
        return std::make_shared<PolygonTool>(_context, tool);
    case ToolType::MeasureCalibration:
        return std::make_shared<CalibrationTool>(_context);
    case ToolType::MeasureLinear: {
        const auto line = createLineTool(_context, tool, LineEndStyle::ArrowOpen, LineEndStyle::ArrowOpen);
        line->useMeasurement = true;
        return line;
    }
    case ToolType::MeasureAreaRectangle: {
        const auto rectangle = std::make_shared<RectangleTool>(_context, tool);
        rectangle->useMeasurement = true;
        return rectangle;
    }
    case ToolType::MeasureAreaPolygon: {
        const auto polygon = std::make_shared<PolygonTool>(_context, tool);
        polygon->useMeasurement = polygon->isSimple = true;
        return polygon;
    }
    case ToolType::LaserPen:
        return std::make_shared<LaserInkTool>(_context, tool);
    case ToolType::LineSelect:
        return std::make_shared<PathSelectionTool>(_context);
    case ToolType::GroupSelect:
        return std::make_shared<RectangleSelectionTool>(_context);
    case ToolType::TextInsert:
        return std::make_shared<TextInsertTool>(_context, tool);
    case ToolType::NoteInsert:
        return std::make_shared<NoteInsertTool>(_context);
    case ToolType::Bookmark:
        return std::make_shared<BookmarkTool>(_context);
    case ToolType::Signature:
        return std::make_shared<SignatureTool>(_context);
    case ToolType::TextSelect:
        return std::make_shared<TextSelectTool>(_context);
    case ToolType::TextHighlight:
        return std::make_shared<TextHighlightTool>(_context, tool);
    case ToolType::TextUnderline:
        return std::make_shared<TextUnderlineTool>(_context, tool);
    case ToolType::TextStrikeout:
        return std::make_shared<TextStrikeoutTool>(_context, tool);
    case ToolType::TextSquiggly:
        return std::make_shared<TextSquigglyTool>(_context, tool);
    case ToolType::TextReviewEraser:
        return std::make_shared<TextReviewRemoveTool>(_context);
    case ToolType::Undo:
    case ToolType::Redo:
    case ToolType::ImageInsertFromCamera:
    case ToolType::ImageInsertFromFile:
    case ToolType::SoundInsert:
        return nullptr;
    }
    throw InvalidOperationError(
        QStringLiteral("ToolType.%1's conversion requires an explicit implementation.").arg(int(tool->type)));
}

QVariant ToolHandlerConverter::convert(const QVariant& tool) const noexcept
{
    std::shared_ptr<IDocumentHandler> handler;
    runGuarded([&] {
        if (auto* const known = qobject_cast<Tool*>(tool.value<QObject*>()))
            handler = convert(sharedFrom(known));
    });
    return QVariant::fromValue(handler);
}
