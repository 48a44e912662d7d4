#include <viewer/tools/BookmarkTool.h>

#include <context/documents/ContextDoc.h>
#include <document/DocumentExtensions.h>
#include <presentation/dialogs/BookmarkFormViewModel.h>
#include <viewer/pages/DocumentViewerPage.h>

void BookmarkTool::onTapped(const DocumentInput& tap)
{
    if (auto* const modal = tap.viewer().modal())
        add(context(), *modal, tap).forget();
}

Task<> BookmarkTool::add(IAppContext& context, IModalService& modal, DocumentInput tap)
{
    const auto document = tap.docEditor();
    const auto& page = tap.page();
    const auto& text = page->content()->text();
    const auto line = text ? text->findElementAt(tap.pagePoint(), TextElementType::Line) : nullptr;
    const auto record = std::make_shared<DataBookmark>();
    record->setIndex(-1); // appends the bookmark
    record->setFitMode(PageFitMode::Zoom);
    const Rectangle2D place = line ? line->bounds() : Rectangle2D(tap.pagePoint(), tap.pagePoint());
    record->setOffset(scrollTargetFor(place, *page->page()));
    record->setScale(page->scale());

    const BookmarkFormViewModel::Options options{.submitLabel = "Create Bookmark",
        .maxPage = static_cast<int>(document->pageCount.value()),
        .currentPage = tap.viewer().currentPage()};
    const auto form = makeShared<BookmarkFormViewModel>(options);
    form->setBookmarkPageNumber(page->pageNumber());
    form->setBookmarkTitle(line ? line->toString() : options.title);
    co_await modal.enqueue(form);

    const auto pageNumber = static_cast<quint32>(form->bookmarkPageNumber());
    if (pageNumber < 1 || pageNumber > document->pageCount.value()) // the page was deleted meanwhile
        co_return;
    record->setTargetPage(document->getPage(pageNumber));
    record->setTitle(form->bookmarkTitle());
    try {
        co_await document->addBookmark(record);
    } catch (const std::exception&) {
        notifyFailure(context, QStringLiteral("The bookmark could not be added."));
    }
}
