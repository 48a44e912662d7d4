#pragma once

#include <viewer/tools/ToolBase.h>

// Base class of tools that are dragged from one point of a page to another: shapes, selections, measurements. Ignores
// movements of a few pixels, because the pointer is rarely still during a tap.
class ToolSingleLineBase : public ToolBase {
public:
    using ToolBase::ToolBase;

    bool isBusy() const override { return _drag || ToolBase::isBusy(); }
    bool processPointerPressed(const DocumentInput& press) override;
    // Consumes taps of a pointer that draws, so that they do not select anything.
    bool processTap(const DocumentInput& tap) override { return isDrawing(tap); }
    bool processDoubleTap(const DocumentInput& tap) override { return processTap(tap); }
    void cancel() override;

protected:
    bool allowEraser = false; // this tool handles the eraser end of a pen, not an `EraserTool`
    bool enableConstraining = true; // Shift and the barrel button restrict the drag, for example to squares

    // Points are in page coordinates.
    virtual void onDragStarted(const Point2D&) { }
    virtual void onDragUpdated(const Line2D&, bool /*isConstrained*/) { }
    virtual void onDragCompleted() { }
    virtual void onDragCanceled() { }

    virtual bool isEraser() const { return _input->isEraser(); }
    bool isAdding() const { return _input->isAdding(); }
    // Valid only during a drag.
    DocumentViewer& viewer() const { return _input->viewer(); }
    const std::shared_ptr<DocumentViewerPage>& page() const { return _input->page(); }
    const std::shared_ptr<ContextDoc>& document() const { return _document; }

private:
    void end(void (ToolSingleLineBase::*callback)());

    std::unique_ptr<DragGesture> _drag;
    bool _hasMoved = false;
    std::vector<Subscription> _events;
    std::optional<DocumentInput> _input;
    std::shared_ptr<ContextDoc> _document;
};
