#pragma once

#include <viewer/tools/ToolBase.h>

// Moves the pages under a pen or a mouse, as fingers do without any tool.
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
