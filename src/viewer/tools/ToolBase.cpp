#include <viewer/tools/ToolBase.h>

#include <context/documents/ContextDoc.h>
#include <context/IAppContext.h>
#include <context/INotification.h>
#include <context/settings/ISettings.h>
#include <viewer/pages/IDocumentViewerLayer.h>
#include <viewer/tools/EraserTool.h>

void ToolBase::finishStroke()
{
    if (_substitute)
        _substitute->finishStroke();
}

void ToolBase::cancel()
{
    if (const auto substitute = std::exchange(_substitute, nullptr))
        substitute->cancel();
}

bool ToolBase::handOver(std::shared_ptr<ToolBase> substitute, const DocumentInput& press)
{
    if (_substitute && _substitute->isBusy())
        return false;
    _substitute = std::move(substitute);
    return _substitute->processPointerPressed(press);
}

std::shared_ptr<EraserTool> ToolBase::createEraser()
{
    auto eraser = std::make_shared<EraserTool>(_context);
    onEraserCreated(*eraser, _context.settings().eraserErasesAllAnnotations.value());
    return eraser;
}

Task<ToolBase::Added> ToolBase::addAnnotation(std::shared_ptr<ContextDoc> document,
    std::shared_ptr<IDocumentViewerLayer> preview, const QString& id, DataEditor::MakeAnnotation makeAnnotation)
{
    preview->commit(id);
    return add(_context, std::move(document), std::move(preview), std::move(makeAnnotation));
}

Task<ToolBase::Added> ToolBase::add(IAppContext& context, std::shared_ptr<ContextDoc> document,
    std::shared_ptr<IDocumentViewerLayer> preview, DataEditor::MakeAnnotation makeAnnotation)
{
    std::shared_ptr<IPdfPage> page;
    const DataEditor::MakeAnnotation make = [&] {
        const auto record = makeAnnotation();
        page = record->page();
        return record;
    };
    try {
        co_return co_await document->addAnnotation(make);
    } catch (const std::exception&) {
        if (preview)
            preview->clear();
        if (!page || std::ranges::count(document->getPages(), page) > 0) // silent if the page was deleted
            notifyFailure(context, QStringLiteral("The annotation could not be added to the document."));
    }
    co_return nullptr;
}

void ToolBase::addAndSelect(DocumentViewer& viewer, std::shared_ptr<IDocumentViewerLayer> preview, const QString& id,
    DataEditor::MakeAnnotation makeAnnotation)
{
    const auto document = viewer.document();
    auto adding = addAnnotation(document, std::move(preview), id, std::move(makeAnnotation));
    select(&viewer, document, std::move(adding), _context.settings().autoSelectNewShape.value()).forget();
}

Task<> ToolBase::select(
    QPointer<DocumentViewer> viewer, std::shared_ptr<ContextDoc> document, Task<Added> adding, bool selectAdded)
{
    const Added added = co_await adding;
    if (!added || !viewer || viewer->document() != document) // the user has switched to another document
        co_return;
    if (viewer->tool() && viewer->tool()->isBusy()) // the selection frame would take the clicks for the next shape
        co_return;
    viewer->selectNone();
    if (selectAdded && viewer->selectedAnnotations())
        viewer->selectedAnnotations()->add(added);
}

void ToolBase::notifyFailure(IAppContext& context, const QString& consequence)
{
    const auto failure = std::current_exception();
    Logger::write(failure, true);
    context.notifications().notify(consequence + u' ' + textForUser(failure));
}
