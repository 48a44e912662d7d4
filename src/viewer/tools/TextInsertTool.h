#pragma once

#include <context/tools/Tool.h>
#include <viewer/tools/RectangleSelectionTool.h>

// Types text into the rectangle that is dragged. A tap selects the text that is there.
class TextInsertTool : public RectangleSelectionTool {
public:
    TextInsertTool(IAppContext& context, std::shared_ptr<Tool> tool)
        : RectangleSelectionTool(context), _tool(std::move(tool))
    {
    }

private:
    void onBoundsCreated(const Outline& outline, const Rectangle2D& bounds) override;

    std::shared_ptr<Tool> _tool;
};
