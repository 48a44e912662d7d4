#pragma once

#include <context/tools/Tool.h>
#include <viewer/IDocumentHandler.h>

class IAppContext;

// Creates the input handler for a tool that the user has selected. In QML:
//     DocumentViewer { tool: converter.convert(tools.currentTool.value) }
class ToolHandlerConverter : public QObject {
    Q_OBJECT

public:
    explicit ToolHandlerConverter(IAppContext& context) : _context(context) { }

    // Returns a new handler for one viewer, or null for tools that do not work on the pages, such as undo.
    std::shared_ptr<IDocumentHandler> convert(const std::shared_ptr<Tool>& tool) const;
    // Also returns null if the argument is not a `Tool`, or if the conversion fails.
    Q_INVOKABLE QVariant convert(const QVariant& tool) const noexcept;

private:
    IAppContext& _context;
};
