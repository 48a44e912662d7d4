#include <pdf/PageCache.h>

#include <pdf/DocumentChanges.h>
#include <pdf/PdfRuduDocument.h>
#include <ranges>
#include <thread>

using namespace std::chrono_literals;

namespace {

constexpr int longDocumentPageCount = 200; // documents up to this size are read immediately, which takes a millisecond
constexpr int initialPageCount = 10; // pages of a longer document that are read immediately

} // namespace

PageCache::PageCache(std::weak_ptr<PdfRuduDocument> document, const rudu::PDFDoc& engine)
    : _document(std::move(document))
{
    setPages(
        createPages(engine, engine.pageCount() > longDocumentPageCount ? initialPageCount : longDocumentPageCount));
}

PageCache::Pages PageCache::createPages(const rudu::PDFDoc& engine, int readCount) const
{
    Pages pages;
    try {
        // `pageCount` is called each time, because reading a page can correct a wrong page count in the file.
        for (int number = 1; number <= std::min(readCount, engine.pageCount()); ++number)
            pages.push_back(std::make_shared<PdfRuduPage>(_document, engine.page(number)));
    } catch (const ArgumentOutOfRangeError&) {
        // The page count became smaller during the loop. This happens in malformed files, if an entry that was counted
        // as a page refers back to the page tree.
    }
    const auto count = std::size_t(engine.pageCount());
    pages.reserve(count);
    while (pages.size() < count)
        pages.push_back(std::make_shared<PdfRuduPage>(_document, quint32(pages.size() + 1), *pages.front()));
    return pages;
}

PageCache::~PageCache()
{
    for (const PagePtr& page : *pages())
        page->release();
}

void PageCache::readAhead(const std::shared_ptr<PageCache>& cache)
{
    if (cache->pages()->size() <= longDocumentPageCount)
        return;
    runOnPool([weakCache = std::weak_ptr(cache)] {
        std::this_thread::sleep_for(100ms); // so that the first page is drawn first
        const auto cache = weakCache.lock();
        const auto document = cache ? cache->_document.lock() : nullptr;
        if (!document)
            return;
        const auto snapshot = cache->pages();
        for (std::size_t i = initialPageCount; i < snapshot->size(); ++i) {
            if (document->isDisposed())
                return;
            if (i % longDocumentPageCount == 0)
                std::this_thread::sleep_for(1ms); // lets other threads lock the engine
            (*snapshot)[i]->read();
        }
        document->reportChanges([&](const rudu::PDFDoc& engine, DocumentChanges& changes) {
            const Pages pages = cache->readPages(engine);
            if (pages.size() != snapshot->size())
                changes.documentLayout();
            for (const PagePtr& page : pages | std::views::drop(initialPageCount))
                if (!page->isSimilar(*pages.front())) {
                    changes.layout(page);
                    changes.documentLayout();
                }
        });
    });
}

PageCache::Pages PageCache::readPages(const rudu::PDFDoc& engine)
{
    const auto known = pages();
    for (const PagePtr& page : *known)
        page->read();
    if (std::size_t(engine.pageCount()) == known->size())
        return *known;
    // The page count in the file was wrong, so the list of page objects is created again.
    setPages(createPages(engine, engine.pageCount()));
    for (const PagePtr& page : *known)
        page->release();
    return *pages();
}

void PageCache::setPages(Pages pages)
{
    for (std::size_t i = 0; i < pages.size(); ++i)
        pages[i]->setPageNumber(static_cast<quint32>(i + 1));
    _pages.set(std::make_shared<const Pages>(std::move(pages)));
}
