#pragma once

#include <context/tools/Tool.h>
#include <viewer/tools/RectangleSelectionTool.h>

// Opens a text box in the rectangle that the user drags. A tap selects existing text, or starts a new line if there is
// none.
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
    bool _isEndingText = false; // the press has ended the editing of another text
};
