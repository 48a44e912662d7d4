#pragma once

#include <viewer/tools/ToolSingleLineBase.h>

class SelectionRectangleLayer;

// Selects the annotations inside the rectangle that the user drags. Also the base class of tools that need a rectangle
// for another purpose.
class RectangleSelectionTool : public ToolSingleLineBase {
public:
    using ToolSingleLineBase::enableConstraining;
    using ToolSingleLineBase::ToolSingleLineBase;

protected:
    using Outline = std::shared_ptr<SelectionRectangleLayer>;

    // Called at the end of a drag. `bounds` has no size if the pointer has not moved. Implementations must clear the
    // outline, immediately or later.
    virtual void onBoundsCreated(const Outline& outline, const Rectangle2D& bounds);

    // Adds to the selection if Control is held, and replaces it otherwise.
    void select(std::vector<std::shared_ptr<IPdfElement>> elements);

    void onDragStarted(const Point2D& start) override;

private:
    void onDragUpdated(const Line2D& line, bool isConstrained) override;
    void onDragCompleted() override;
    void onDragCanceled() override;

    Outline _outline;
    Rectangle2D _bounds;
};
