#include <viewer/tools/ToolHandlerConverter.h>

#include <framework/Failures.h>
#include <viewer/tools/EraserTool.h>
#include <viewer/tools/PanTool.h>
#include <viewer/tools/PenToolPressure.h>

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
    case ToolType::Undo:
    case ToolType::Redo:
    case ToolType::ImageInsertFromCamera:
    case ToolType::ImageInsertFromFile:
    case ToolType::SoundInsert:
        return nullptr;
    default:
        throw InvalidOperationError(
            QStringLiteral("ToolType.%1's conversion requires an explicit implementation.").arg(int(tool->type)));
    }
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
