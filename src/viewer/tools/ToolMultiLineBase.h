#pragma once

#include <viewer/tools/ToolBase.h>

// A tool that is clicked from point to point over one page, and decides itself when the chain is complete.
class ToolMultiLineBase : public ToolBase {
public:
    using ToolBase::ToolBase;

    bool isBusy() const override { return _finger || _last || ToolBase::isBusy(); }
    bool processPointerPressed(const DocumentInput& press) override;
    bool processPointerMoved(const DocumentInput& move) override;
    bool processTap(const DocumentInput& tap) override { return _last || isDrawing(tap); }
    bool processDoubleTap(const DocumentInput& tap) override { return processTap(tap); }
    void cancel() override;

protected:
    bool allowEraser = false; // the tool uses the eraser end of a pen itself

    virtual void onStarted(
        const std::shared_ptr<ContextDoc>&, const std::shared_ptr<DocumentViewerPage>&, const Point2D&)
    {
    }
    virtual void onPointAdded(const Point2D&) { }
    virtual void onHovering(const Point2D&) { }
    virtual void onCancel() { }

    // Of the chain; for as long as it lasts.
    DocumentViewer& viewer() const { return _last->viewer(); }
    const std::shared_ptr<DocumentViewerPage>& page() const { return _last->page(); }
    bool isTouching() const { return _last->type() == PointerType::Touch; } // by the last press

    // The chain is complete: the next press begins another one.
    void reset() { _last.reset(); }

private:
    bool follow(const DocumentInput& finger);
    void dropFinger();
    void addPoint(const DocumentInput& press);
    void endOnLostPage(const DocumentViewer& viewer);
    DocumentInput snapped(const DocumentInput& input) const;

    std::unique_ptr<DragGesture> _finger; // that has not been lifted yet
    std::vector<Subscription> _fingerEvents;
    std::optional<DocumentInput> _last;
    Point2D _lastPoint; // on the page, which may be scrolled in between
};
