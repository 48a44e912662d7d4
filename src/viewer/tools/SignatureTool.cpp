#include <viewer/tools/SignatureTool.h>

#include <context/documents/IDocuments.h>
#include <document/DataShapes.h>
#include <framework/ScopedRelease.h>
#include <presentation/dialogs/SignatureSelectionViewModel.h>
#include <viewer/pages/DocumentViewerPage.h>
#include <viewer/tools/EraserTool.h>
#include <viewer/tools/SelectionRectangleLayer.h>

void SignatureTool::onBoundsCreated(const Outline& outline, const Rectangle2D& bounds)
{
    constexpr double smallestArea = 100;
    Target target{document(), page(), bounds, outline};
    if (bounds.area() < smallestArea) {
        // After a tap, the signature gets a default size. On the screen, it extends to the right of the tapped point,
        // even if the page has a `/Rotate` entry.
        const Matrix2D toDisplay = Matrix2D::createRotation(Angle(page()->page()->rotation()));
        const Rectangle2D visible = page()->visiblePage().transform(toDisplay).bounds();
        const Point2D start = bounds.transform(toDisplay).bounds().bottomLeft();
        target.bounds = Rectangle2D::from(start, visible.width() / 10, visible.height() / 10)
                            .transform(toDisplay.inverse())
                            .bounds();
    }
    outline->commit(); // lets the user scroll while the dialog is open
    if (auto* const modal = viewer().modal())
        sign(context(), *modal, std::move(target)).forget();
    else
        outline->clear();
}

Task<> SignatureTool::sign(IAppContext& context, IModalService& modal, Target target)
{
    const ScopedRelease outline([&target] {
        if (target.outline)
            target.outline->clear();
    });
    const auto signature = co_await SignatureSelectionViewModel::pick(context, modal);
    const auto record =
        signature ? DataPath::createFromDrawing(target.page->page(), signature->path, target.bounds) : nullptr;
    if (!record)
        co_return;
    // Returns to the signed document, because another program may have opened a different one during the dialog.
    auto& documents = context.documents();
    if (!target.document->isClosed() && documents.selectedContextDoc().value() != target.document)
        co_await documents.selectDocument(target.document->docId);
    const DataEditor::MakeAnnotation getRecord = [record] { return record; };
    co_await add(context, target.document, target.page->preview(*record), getRecord);
}

void SignatureTool::onEraserCreated(EraserTool& eraser, bool isEraseAll)
{
    if (!isEraseAll)
        eraser.targetType = PdfAnnotationType::Path;
}
