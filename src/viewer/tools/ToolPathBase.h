#pragma once

#include <viewer/tools/ToolBase.h>

// Base class of tools that follow the path of the pointer over a page, such as pens and erasers. All points are in page
// coordinates.
class ToolPathBase : public ToolBase {
public:
    using ToolBase::ToolBase;

    bool isBusy() const override { return _capture || ToolBase::isBusy(); }
    bool isInStroke() const override { return _capture || ToolBase::isInStroke(); }
    bool processPointerPressed(const DocumentInput& press) override;
    // Consumes taps that have already drawn a dot, so that they do not select anything.
    bool processTap(const DocumentInput& tap) override { return isDrawing(tap); }
    bool processDoubleTap(const DocumentInput& tap) override { return processTap(tap); }
    void finishStroke() override;
    void cancel() override;

protected:
    bool isPrecise = true; // report every pointer sample instead of one per frame
    bool enableEraser = true; // an `EraserTool` handles the eraser end of a pen, not this tool
    bool enableSelecting = true; // drag a selection rectangle with Control or the barrel button

    // Returns another tool that handles this gesture instead, or null.
    virtual std::shared_ptr<ToolBase> determineHandler(const DocumentInput&) { return nullptr; }

    virtual void start(const PointerInput& first) = 0;
    virtual void apply(std::span<const PointerInput> inputs) = 0;
    // Finishes the stroke. The last point has already been passed to `apply`.
    virtual void end() = 0;
    // Discards the current stroke, for example when the gesture is canceled.
    virtual void reset() = 0;

    // Valid only during a gesture.
    const std::shared_ptr<DocumentViewerPage>& page() const { return _input->page(); }
    const std::shared_ptr<ContextDoc>& document() const { return _document; }
    DocumentViewer& viewer() const { return _input->viewer(); }
    bool isAdding() const { return _input->isAdding(); }

private:
    bool begin(const DocumentInput& press);
    bool moveToEnteredPage(std::span<const PointerInput> inputs);
    void applyLastStep(PointerInput last);
    template <class F> void run(F step);
    void resetGesture();

    std::unique_ptr<PathCapture> _capture;
    bool _isOutsidePages = false; // no point of the path has been on a page yet
    std::vector<Subscription> _events;
    std::optional<DocumentInput> _input;
    std::shared_ptr<ContextDoc> _document;
};
