#pragma once

#include <viewer/tools/ToolBase.h>

// Base class of tools that add points on a page click by click. The subclass decides when the shape is complete.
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
    bool allowEraser = false; // this tool handles the eraser end of a pen, not an `EraserTool`

    virtual void onStarted(
        const std::shared_ptr<ContextDoc>&, const std::shared_ptr<DocumentViewerPage>&, const Point2D&)
    {
    }
    virtual void onPointAdded(const Point2D&) { }
    virtual void onHovering(const Point2D&) { }
    virtual void onCancel() { }

    // Valid only while a shape is in progress.
    DocumentViewer& viewer() const { return _last->viewer(); }
    const std::shared_ptr<DocumentViewerPage>& page() const { return _last->page(); }
    bool isTouching() const { return _last->type() == PointerType::Touch; } // whether a finger has set the last point

    // Completes the shape: the next press starts a new one.
    void reset() { _last.reset(); }

private:
    bool captureFinger(const DocumentInput& finger);
    void dropFinger();
    void addPoint(const DocumentInput& press);
    void cancelIfPageIsGone(const DocumentViewer& viewer);
    DocumentInput snapped(const DocumentInput& input) const;

    std::unique_ptr<DragGesture> _finger; // touch that sets a point when it is lifted
    std::vector<Subscription> _fingerEvents;
    std::optional<DocumentInput> _last;
    Point2D _lastPoint; // in page coordinates, because the view may be scrolled between two clicks
};
