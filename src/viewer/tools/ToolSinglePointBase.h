#pragma once

#include <viewer/tools/ToolBase.h>

// A tool that acts where a page is tapped.
class ToolSinglePointBase : public ToolBase {
public:
    using ToolBase::ToolBase;

    bool processTap(const DocumentInput& tap) override
    {
        if (!canHandle(tap, true))
            return false;
        onTapped(tap.page(), tap.pagePoint());
        return true;
    }
    bool processDoubleTap(const DocumentInput& tap) override { return processTap(tap); }

protected:
    virtual void onTapped(const std::shared_ptr<DocumentViewerPage>& page, const Point2D& point) = 0;
};
