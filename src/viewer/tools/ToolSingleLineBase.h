#pragma once

#include <viewer/tools/ToolBase.h>

// A tool that is dragged from one point of a page to another: shapes, selections, measurements. A tap is no drag,
// however it trembles.
class ToolSingleLineBase : public ToolBase {
public:
    using ToolBase::ToolBase;

    bool isBusy() const override { return _drag || ToolBase::isBusy(); }
    bool processPointerPressed(const DocumentInput& press) override;
    // A pen or a mouse that taps has drawn nothing: no selection is to come of it either.
    bool processTap(const DocumentInput& tap) override { return isDrawing(tap); }
    bool processDoubleTap(const DocumentInput& tap) override { return processTap(tap); }
    void cancel() override;

protected:
    bool allowEraser = false; // the tool uses the eraser end of a pen itself
    bool enableConstraining = true; // Shift and the barrel button ask for straight lines and squares

    // The points are the page's.
    virtual void onDragStarted(const Point2D&) { }
    virtual void onDragUpdated(const Line2D&, bool /*isConstrained*/) { }
    virtual void onDragCompleted() { }
    virtual void onDragCanceled() { }

    virtual bool isEraser() const { return _input->isEraser(); }
    bool isAdding() const { return _input->isAdding(); }
    // Where the drag began; for as long as it lasts.
    DocumentViewer& viewer() const { return _input->viewer(); }
    const std::shared_ptr<DocumentViewerPage>& page() const { return _input->page(); }
    const std::shared_ptr<ContextDoc>& document() const { return _document; }

private:
    void end(void (ToolSingleLineBase::*tell)());

    std::unique_ptr<DragGesture> _drag;
    bool _hasMoved = false;
    std::vector<Subscription> _events;
    std::optional<DocumentInput> _input;
    std::shared_ptr<ContextDoc> _document;
};
