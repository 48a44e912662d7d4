#pragma once

#include <context/tools/Tool.h>
#include <viewer/IDocumentHandler.h>

class IAppContext;

// Turns the tool that the user has in hand into what acts on the input of a viewer. For markup:
//     DocumentViewer { tool: converter.convert(tools.currentTool.value) }
class ToolHandlerConverter : public QObject {
    Q_OBJECT

public:
    explicit ToolHandlerConverter(IAppContext& context) : _context(context) { }

    // A new object for one viewer. Null for tools that do something at once, and nothing on the pages.
    std::shared_ptr<IDocumentHandler> convert(const std::shared_ptr<Tool>& tool) const;
    // Null also for what is no tool, and for a failure.
    Q_INVOKABLE QVariant convert(const QVariant& tool) const noexcept;

private:
    IAppContext& _context;
};
