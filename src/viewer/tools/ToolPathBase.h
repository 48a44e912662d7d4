#pragma once

#include <viewer/tools/ToolBase.h>

// A tool that follows the pointer's path over one page: ink, an eraser. All points are the page's.
class ToolPathBase : public ToolBase {
public:
    using ToolBase::ToolBase;

    bool isBusy() const override { return _capture || ToolBase::isBusy(); }
    bool isInStroke() const override { return _capture || ToolBase::isInStroke(); }
    bool processPointerPressed(const DocumentInput& press) override;
    // A pen or a mouse that taps has drawn a dot: nothing else is to come of it.
    bool processTap(const DocumentInput& tap) override { return isDrawing(tap); }
    bool processDoubleTap(const DocumentInput& tap) override { return processTap(tap); }
    void finishStroke() override;
    void cancel() override;

protected:
    bool isPrecise = true; // wants every reading of the pointer, not one for each frame
    bool enableEraser = true; // the eraser end of a pen erases
    bool enableSelecting = true; // Control and the barrel button select by a rectangle

    // Another tool for this input, if it needs one.
    virtual std::shared_ptr<ToolBase> determineHandler(const DocumentInput&) { return nullptr; }

    virtual void start(const PointerInput& first) = 0;
    virtual void apply(std::span<const PointerInput> inputs) = 0;
    // The last point was applied before.
    virtual void end() = 0;
    // Takes back what was drawn: the path is cancelled.
    virtual void reset() = 0;

    // Where the path began; for as long as it lasts.
    const std::shared_ptr<DocumentViewerPage>& page() const { return _input->page(); }
    const std::shared_ptr<ContextDoc>& document() const { return _document; }
    DocumentViewer& viewer() const { return _input->viewer(); }
    bool isAdding() const { return _input->isAdding(); }

private:
    bool begin(const DocumentInput& press);
    bool reachOtherPage(std::span<const PointerInput> inputs);
    void applyLastStep(PointerInput last);
    template <class F> void run(F step);
    void letGo();

    std::unique_ptr<PathCapture> _capture;
    bool _isBesidePages = false; // since the press
    std::vector<Subscription> _events;
    std::optional<DocumentInput> _input;
    std::shared_ptr<ContextDoc> _document;
};
