#include <viewer/tools/NoteInsertTool.h>

#include <document/DataTexts.h>
#include <presentation/document/TextDraft.h>
#include <viewer/pages/DocumentViewerPage.h>

void NoteInsertTool::onTapped(const DocumentInput& tap)
{
    if (auto* const modal = tap.viewer().modal())
        insert(context(), *modal, tap).forget();
}

Task<> NoteInsertTool::insert(IAppContext& context, IModalService& modal, DocumentInput tap)
{
    const auto makeNote = [page = tap.page()->page(), center = tap.pagePoint()](
                              const QString& text) { return DataNote::createNew(page, center, text); };
    const TextEntryViewModel::Options options{.title = "Insert Note", .submitLabel = "Save"};
    const auto sheet = makeShared<TextEntryViewModel>(options);
    const auto note = std::make_shared<TextDraft>(tap.docEditor(), sheet, makeNote);
    try {
        co_await note->showDialog(modal);
    } catch (const CanceledError&) {
        co_return;
    } catch (const std::exception&) {
        notifyFailure(context, QStringLiteral("The note could not be added to the document."));
    }
}

void NoteInsertTool::onEraserCreated(EraserTool& eraser, bool isEraseAll)
{
    if (!isEraseAll)
        eraser.targetType = PdfAnnotationType::Note;
}
