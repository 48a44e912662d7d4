#pragma once

#include <viewer/tools/EraserTool.h>

// Base class of tools that act where the user taps a page.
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
    virtual void onTapped(const DocumentInput& tap) = 0; // `tap.page()` is never null
};
