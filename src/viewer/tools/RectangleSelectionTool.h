#pragma once

#include <viewer/tools/ToolSingleLineBase.h>

class SelectionRectangleLayer;

// Selects all that lies inside the rectangle that is dragged. Other tools that need a place on the page do something
// else with the rectangle.
class RectangleSelectionTool : public ToolSingleLineBase {
public:
    using ToolSingleLineBase::enableConstraining;
    using ToolSingleLineBase::ToolSingleLineBase;

protected:
    using Outline = std::shared_ptr<SelectionRectangleLayer>;

    // Without a size where the pointer has not moved. Whoever is called is to clear the outline, now or later.
    virtual void onBoundsCreated(const Outline& outline, const Rectangle2D& bounds);

    // Adds to the selection with Control, else replaces it.
    void select(std::vector<std::shared_ptr<IPdfElement>> elements);

    void onDragStarted(const Point2D& start) override;

private:
    void onDragUpdated(const Line2D& line, bool isConstrained) override;
    void onDragCompleted() override;
    void onDragCanceled() override;

    Outline _outline;
    Rectangle2D _bounds;
};
