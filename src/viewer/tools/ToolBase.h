#pragma once

#include <context/documents/DataEditor.h>
#include <viewer/DocumentViewer.h>

class EraserTool;
class IAppContext;
class IDocumentViewerLayer;

// Base class of the tools. A tool that draws shows a preview in a page layer during the gesture, and then adds an
// annotation to the open document.
class ToolBase : public IDocumentHandler {
public:
    explicit ToolBase(IAppContext& context) : _context(context) { }

    // Accepts touch input even if the user has not enabled drawing with fingers.
    bool touchEnabledOverride = false;

    bool isBusy() const override { return _substitute && _substitute->isBusy(); }
    bool isInStroke() const override { return _substitute && _substitute->isInStroke(); }
    void finishStroke() override;
    void cancel() override;

protected:
    IAppContext& context() const { return _context; }
    bool canHandle(const DocumentInput& input, bool pageRequired = false) const
    {
        return input.canHandle(pageRequired, touchEnabledOverride);
    }

    // Pens and mice always draw, fingers only if the user has enabled that.
    static bool isDrawing(const DocumentInput& input)
    {
        return input.type() != PointerType::Touch || input.isTouchEnabled();
    }

    // Forwards a press to another tool, which then handles the whole gesture. Used for the eraser end of a pen, for
    // example.
    bool handOver(std::shared_ptr<ToolBase> substitute, const DocumentInput& press);
    std::shared_ptr<EraserTool> createEraser();
    // Configures an eraser that replaces this tool for one gesture, for example to delete only what this tool draws.
    virtual void onEraserCreated(EraserTool&, bool /*isEraseAll*/) { }

    // Adds the annotation that `preview` already shows. The preview stays until the page has been rendered with the
    // annotation. On failure, removes the preview, notifies the user unless the page has been deleted, and returns
    // null.
    using Added = std::shared_ptr<IPdfMarkup>;
    Task<Added> addAnnotation(std::shared_ptr<ContextDoc> document, std::shared_ptr<IDocumentViewerLayer> preview,
        const QString& id, DataEditor::MakeAnnotation makeAnnotation);
    // Static version of `addAnnotation` for coroutines that may outlive the tool. Without a preview, the annotation
    // appears when the page has been rendered.
    static Task<Added> add(IAppContext& context, std::shared_ptr<ContextDoc> document,
        std::shared_ptr<IDocumentViewerLayer> preview, DataEditor::MakeAnnotation makeAnnotation);
    // Like `addAnnotation`, but then clears the selection, and selects the new annotation if the setting
    // `autoSelectNewShape` is on.
    void addAndSelect(DocumentViewer& viewer, std::shared_ptr<IDocumentViewerLayer> preview, const QString& id,
        DataEditor::MakeAnnotation makeAnnotation);

    // Call it in a `catch` block: logs the current exception, and shows the user `consequence` and the reason.
    static void notifyFailure(IAppContext& context, const QString& consequence);

private:
    static Task<> select(
        QPointer<DocumentViewer> viewer, std::shared_ptr<ContextDoc> document, Task<Added> adding, bool selectAdded);

    IAppContext& _context;
    std::shared_ptr<ToolBase> _substitute;
};
