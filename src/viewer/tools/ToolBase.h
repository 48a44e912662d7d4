#pragma once

#include <context/documents/DataEditor.h>
#include <viewer/DocumentViewer.h>

class EraserTool;
class IAppContext;
class IDocumentViewerLayer;

// What all tools have in common. A tool shows what it makes as a layer of the page while the pointer is at work, and
// then hands a record of it to the open document.
class ToolBase : public IDocumentHandler {
public:
    explicit ToolBase(IAppContext& context) : _context(context) { }

    // Fingers may use this tool whatever the user's setting says.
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

    // It came from something that draws: a pen, a mouse, or a finger that may.
    static bool isDrawing(const DocumentInput& input)
    {
        return input.type() != PointerType::Touch || input.isTouchEnabled();
    }

    // Gives a press, and the gesture that it begins, to another tool: the eraser at the end of a pen, for one.
    bool handOver(std::shared_ptr<ToolBase> substitute, const DocumentInput& press);
    std::shared_ptr<EraserTool> createEraser();
    // Fits the eraser to the tool at whose end it is.
    virtual void onEraserCreated(EraserTool&, bool /*isEraseAll*/) { }

    // Adds what the layer shows already. The layer stays until the page is drawn with the annotation; if it cannot be
    // added, the layer goes, the user is told, and the answer is null.
    using Added = std::shared_ptr<IPdfMarkup>;
    Task<Added> addAnnotation(std::shared_ptr<ContextDoc> document, std::shared_ptr<IDocumentViewerLayer> preview,
        const QString& id, DataEditor::MakeAnnotation makeAnnotation);
    // The same for whoever lives longer than the tool. Without a layer the page shows the annotation a little later.
    static Task<Added> add(IAppContext& context, std::shared_ptr<ContextDoc> document,
        std::shared_ptr<IDocumentViewerLayer> preview, DataEditor::MakeAnnotation makeAnnotation);
    // For what is to be changed at once: selects it alone when it is there, if the user wants that.
    void addAndSelect(DocumentViewer& viewer, std::shared_ptr<IDocumentViewerLayer> preview, const QString& id,
        DataEditor::MakeAnnotation makeAnnotation);

    // For a `catch`: logs the failure that is being handled, and tells the user what has become of his work.
    static void tellFailure(IAppContext& context, const QString& consequence);

private:
    static Task<> select(
        QPointer<DocumentViewer> viewer, std::shared_ptr<ContextDoc> document, Task<Added> adding, bool isWanted);

    IAppContext& _context;
    std::shared_ptr<ToolBase> _substitute;
};
