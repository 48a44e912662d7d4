#pragma once

#include <context/tools/Tool.h>
#include <viewer/tools/RectangleSelectionTool.h>

// Types text into the rectangle that is dragged. A tap selects the text that is there, or begins a line on free paper.
class TextInsertTool : public RectangleSelectionTool {
public:
    TextInsertTool(IAppContext& context, std::shared_ptr<Tool> tool)
        : RectangleSelectionTool(context), _tool(std::move(tool))
    {
    }

private:
    void onDragStarted(const Point2D& start) override;
    void onBoundsCreated(const Outline& outline, const Rectangle2D& bounds) override;

    Rectangle2D lineAt(const Point2D& start) const;

    std::shared_ptr<Tool> _tool;
    bool _isEndingText = false; // the press left another text
};
