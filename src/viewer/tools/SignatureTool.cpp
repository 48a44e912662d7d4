#include <viewer/tools/SignatureTool.h>

#include <context/documents/IDocuments.h>
#include <document/DataShapes.h>
#include <framework/Hold.h>
#include <presentation/dialogs/SignatureSelectionViewModel.h>
#include <viewer/pages/DocumentViewerPage.h>
#include <viewer/tools/EraserTool.h>
#include <viewer/tools/SelectionRectangleLayer.h>

void SignatureTool::onBoundsCreated(const Outline& outline, const Rectangle2D& bounds)
{
    constexpr double smallestArea = 100;
    Place place{document(), page(), bounds, outline};
    if (bounds.area() < smallestArea) {
        // After a tap, the signature gets a default size, and extends to the right for the reader, also on rotated
        // pages.
        const Matrix2D toReader = Matrix2D::createRotation(Angle(page()->page()->rotation()));
        const Rectangle2D visible = page()->visiblePage().transform(toReader).bounds();
        const Point2D start = bounds.transform(toReader).bounds().bottomLeft();
        place.bounds = Rectangle2D::from(start, visible.width() / 10, visible.height() / 10)
                           .transform(toReader.inverse())
                           .bounds();
    }
    outline->commit(); // the page can be scrolled while the dialog is open
    if (auto* const modal = viewer().modal())
        sign(context(), *modal, std::move(place)).forget();
    else
        outline->clear();
}

Task<> SignatureTool::sign(IAppContext& context, IModalService& modal, Place place)
{
    const Hold outline([&place] {
        if (place.outline)
            place.outline->clear();
    });
    const auto signature = co_await SignatureSelectionViewModel::pick(context, modal);
    const auto record =
        signature ? DataPath::createFromDrawing(place.page->page(), signature->path, place.bounds) : nullptr;
    if (!record)
        co_return;
    const DataEditor::MakeAnnotation takeIt = [record] { return record; };
    const auto added = co_await add(context, place.document, place.page->preview(*record), takeIt);
    // Another program may have opened a document behind the dialog.
    auto& documents = context.documents();
    if (added && documents.selectedContextDoc().value() != place.document)
        co_await documents.selectDocument(place.document->docId);
}

void SignatureTool::onEraserCreated(EraserTool& eraser, bool isEraseAll)
{
    if (!isEraseAll)
        eraser.targetType = PdfAnnotationType::Path;
}
