#pragma once

#include <viewer/tools/ToolBase.h>

// Scrolls by dragging with a pen or mouse. Fingers scroll without this tool.
class PanTool : public ToolBase {
public:
    using ToolBase::ToolBase;

    bool isBusy() const override { return _drag != nullptr; }
    bool processPointerPressed(const DocumentInput& press) override;
    void cancel() override;

private:
    std::unique_ptr<DragGesture> _drag;
    std::vector<Subscription> _events;
};
