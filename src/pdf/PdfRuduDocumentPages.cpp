#include <pdf/PdfRuduDocument.h>

#include <array>
#include <document/PageStructureArgs.h>
#include <framework/Collections.h>
#include <pdf/DocumentChanges.h>
#include <pdf/PageBackground.h>
#include <pdf/PageCache.h>
#include <QScopeGuard>
#include <ranges>

namespace {

template <class Numbers> void checkNumbers(const Numbers& numbers, std::size_t highest, const char* name)
{
    for (const quint32 number : numbers)
        Guard::isBetween(number, quint32(1), quint32(highest), name,
            QStringLiteral("Page %1 is not within range [1, %2]").arg(number).arg(highest));
}

// Throws unless the pages are consecutive, and get the same numbers in another order. Returns the first number.
quint32 checkReorder(const PagesReorderArgs& args, std::size_t pageCount)
{
    std::vector<quint32> before = args.pagesBefore;
    std::vector<quint32> after = args.pagesAfter;
    std::ranges::sort(before);
    std::ranges::sort(after);
    const bool isValid = !before.empty() && before == after && before.front() >= 1 && before.back() <= pageCount
        && std::ranges::equal(before, std::views::iota(before.front(), before.front() + quint32(before.size())));
    Guard::isTrue(isValid, QStringLiteral("Invalid PagesReorderArgs"));
    return before.front();
}

} // namespace

void PdfRuduDocument::changePages(DocumentChanges& changes, const std::function<void(PageCache::Pages&)>& work)
{
    const auto cache = pageCache();
    PageCache::Pages pages = cache->readPages(*lockEngine());
    // Runs even if `work` throws, because the pages that it has changed until then are also changed in the engine.
    const auto applyChanges = qScopeGuard([&] {
        if (pages == *cache->pages())
            return;
        cache->setPages(std::move(pages));
        changes.documentLayout();
    });
    work(pages);
}

void PdfRuduDocument::rotatePages(const PagesRotateArgs& args)
{
    edit([&](rudu::PDFDoc&, DocumentChanges& changes) {
        const PageCache::Pages pages = livePages();
        for (const quint32 number : args.pageNumbers)
            if (number >= 1 && number <= pages.size())
                pages[number - 1]->rotate(args.byRotation, args.direction, changes);
        changes.documentLayout();
    });
}

std::vector<std::shared_ptr<IPdfPage>> PdfRuduDocument::deletePages(const PagesDeleteArgs& args)
{
    const std::set<quint32> numbers(args.pageNumbers.begin(), args.pageNumbers.end());
    std::vector<std::shared_ptr<IPdfPage>> deleted;
    if (numbers.empty())
        return deleted;
    edit([&](rudu::PDFDoc& engine, DocumentChanges& changes) {
        changePages(changes, [&](PageCache::Pages& pages) {
            checkNumbers(numbers, pages.size(), "pageNumbers");
            Guard::isTrue(numbers.size() < pages.size(), QStringLiteral("A document keeps at least one page."));
            const std::set<int> engineNumbers(numbers.begin(), numbers.end());
            engine.removeBookmarksOf(engineNumbers);
            engine.removeResourcesOnlyUsedBy(engineNumbers);
            for (const quint32 number : numbers | std::views::reverse) {
                engine.removePage(int(number));
                const auto page = extract(pages, int(number - 1));
                page->release();
                deleted.insert(deleted.begin(), page);
            }
        });
    });
    return deleted;
}

void PdfRuduDocument::attachPages(quint32 startPage, const std::vector<std::shared_ptr<IPdfPage>>& pages)
{
    edit([&](rudu::PDFDoc& engine, DocumentChanges& changes) {
        checkNumbers(std::array{startPage}, pageCount() + 1, "startPage");
        PageCache::Pages detached;
        for (const auto& page : pages) {
            const auto ruduPage = std::dynamic_pointer_cast<PdfRuduPage>(page);
            Guard::isTrue(
                ruduPage && ruduPage->ruduDocument().get() == this && !std::ranges::count(livePages(), ruduPage),
                QStringLiteral("Only pages that were deleted from this document can come back."), "pages");
            detached.push_back(ruduPage);
        }
        for (const auto& page : detached)
            page->restore();
        insertPages(engine, startPage, detached, changes);
    });
}

void PdfRuduDocument::createPages(const PagesAddArgs& args)
{
    Guard::isPositive(args.startPage, "startPage");
    Guard::isPositive(args.newPageCount, "pageCount");
    if (args.size.isEmpty())
        throw ArgumentError(QStringLiteral("Page size cannot be empty."), QStringLiteral("size"));
    edit([&](rudu::PDFDoc& engine, DocumentChanges& changes) {
        checkNumbers(std::array{args.startPage}, pageCount() + 1, "startPage");
        std::vector<rudu::Page> created;
        for (quint32 i = 0; i < args.newPageCount; ++i)
            created.push_back(
                RuduExtensions::createPage(engine, args.size, args.backgroundColor, args.backgroundPattern));
        insertPages(engine, args.startPage, created, changes);
    });
}

void PdfRuduDocument::duplicatePages(const PagesDuplicateArgs& args)
{
    Guard::isPositive(double(args.pageNumbers.size()), "Count");
    edit([&](rudu::PDFDoc& engine, DocumentChanges& changes) {
        checkNumbers(args.pageNumbers, pageCount(), "pageNumbers");
        std::vector<rudu::Page> copies;
        for (const quint32 number : args.pageNumbers)
            copies.push_back(engine.copyPage(engine.page(int(number))));
        insertPages(engine, std::clamp(args.insertBeforePage, quint32(1), pageCount() + 1), copies, changes);
    });
}

void PdfRuduDocument::importPages(
    quint32 startPage, const std::vector<quint32>& pagesToImport, const std::shared_ptr<IPdfDocument>& source)
{
    const auto from = std::dynamic_pointer_cast<PdfRuduDocument>(source);
    if (!from)
        throw ArgumentError(
            QStringLiteral("source must be of type PdfRuduDocument - raise an alarm if you ever see this :)"),
            QStringLiteral("source"));
    checkNumbers(std::array{startPage}, pageCount() + 1, "startPage");
    checkNumbers(pagesToImport, from->pageCount(), "pagesToImport");
    // Imports the pages before `edit` locks this document. The import locks both documents, and could cause a deadlock
    // if this one were locked already.
    const auto pages =
        ruduDocument()->importPages(*from->ruduDocument(), {pagesToImport.begin(), pagesToImport.end()}, false);
    edit([&](rudu::PDFDoc& engine, DocumentChanges& changes) { insertPages(engine, startPage, pages, changes); });
}

void PdfRuduDocument::reorderPages(const PagesReorderArgs& args)
{
    edit([&](rudu::PDFDoc& engine, DocumentChanges& changes) {
        changePages(changes, [&](PageCache::Pages& pages) {
            const quint32 first = checkReorder(args, pages.size());
            engine.reorderPages(int(first), {args.pagesAfter.begin(), args.pagesAfter.end()});
            const PageCache::Pages before = pages;
            for (std::size_t i = 0; i < args.pagesAfter.size(); ++i) {
                pages[first - 1 + i] = before[args.pagesAfter[i] - 1];
                changes.layout(pages[first - 1 + i]);
            }
        });
    });
}

void PdfRuduDocument::insertPages(
    rudu::PDFDoc& engine, quint32 number, const std::vector<rudu::Page>& newPages, DocumentChanges& changes)
{
    PageCache::Pages pages;
    for (const rudu::Page& page : newPages)
        pages.push_back(std::make_shared<PdfRuduPage>(weak_from_this(), page));
    insertPages(engine, number, pages, changes);
}

void PdfRuduDocument::insertPages(
    rudu::PDFDoc& engine, quint32 number, const PageCache::Pages& newPages, DocumentChanges& changes)
{
    changePages(changes, [&](PageCache::Pages& pages) {
        // Checks the number again, because the caller used the page count in the file, which may have been wrong.
        checkNumbers(std::array{number}, pages.size() + 1, "startPage");
        auto position = pages.begin() + std::ptrdiff_t(number - 1);
        for (const auto& page : newPages) {
            engine.insertPage(int(position - pages.begin()) + 1, page->ruduPage());
            position = pages.insert(position, page) + 1;
        }
        for (const auto& page : pages | std::views::drop(number - 1))
            changes.layout(page);
    });
}
