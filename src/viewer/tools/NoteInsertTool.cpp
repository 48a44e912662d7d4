#include <viewer/tools/NoteInsertTool.h>

#include <document/DataTexts.h>
#include <presentation/dialogs/TextEntryViewModel.h>
#include <viewer/pages/DocumentViewerPage.h>

void NoteInsertTool::onTapped(const DocumentInput& tap)
{
    if (auto* const modal = tap.viewer().modal())
        insert(context(), *modal, tap).forget();
}

Task<> NoteInsertTool::insert(IAppContext& context, IModalService& modal, DocumentInput tap)
{
    const auto document = tap.docEditor();
    const auto page = tap.page()->page();
    const Point2D center = tap.pagePoint(); // the page may be scrolled meanwhile
    const TextEntryViewModel::Options options{.title = "Insert Note", .submitLabel = "Save"};
    const auto question = makeShared<TextEntryViewModel>(options);
    co_await modal.enqueue(question);
    const DataEditor::MakeAnnotation makeNote = [page, center, text = question->text()] {
        return DataNote::createNew(page, center, text);
    };
    co_await add(context, document, nullptr, makeNote);
}

void NoteInsertTool::onEraserCreated(EraserTool& eraser, bool isEraseAll)
{
    if (!isEraseAll)
        eraser.targetType = PdfAnnotationType::Note;
}
