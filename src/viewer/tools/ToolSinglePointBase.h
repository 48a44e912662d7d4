#pragma once

#include <viewer/tools/EraserTool.h>

// A tool that acts where a page is tapped.
class ToolSinglePointBase : public ToolBase {
public:
    using ToolBase::ToolBase;

    bool processPointerPressed(const DocumentInput& press) override
    {
        return press.isEraser() && canHandle(press, true) && handOver(createEraser(), press);
    }
    bool processTap(const DocumentInput& tap) override
    {
        if (!canHandle(tap, true))
            return false;
        onTapped(tap);
        return true;
    }
    bool processDoubleTap(const DocumentInput& tap) override { return processTap(tap); }

protected:
    virtual void onTapped(const DocumentInput& tap) = 0; // on a page
};
