#include <pdf/PageCache.h>

#include <pdf/DocumentChanges.h>
#include <pdf/PdfRuduDocument.h>
#include <thread>

using namespace std::chrono_literals;

namespace {

constexpr std::size_t firstPages = 200; // read in about a millisecond

} // namespace

PageCache::PageCache(std::weak_ptr<PdfRuduDocument> document, const rudu::PDFDoc& engine)
    : _document(std::move(document))
{
    Pages pages(std::size_t(engine.pageCount()));
    for (std::size_t i = 0; i < pages.size(); ++i)
        pages[i] = i < firstPages ? std::make_shared<PdfRuduPage>(_document, engine.page(int(i + 1)))
                                  : std::make_shared<PdfRuduPage>(_document, quint32(i + 1), *pages.front());
    setPages(std::move(pages));
}

PageCache::~PageCache()
{
    for (const PagePtr& page : *pages())
        page->release();
}

void PageCache::readAhead() const
{
    const auto pages = this->pages();
    if (pages->size() <= firstPages)
        return;
    runOnPool([pages, weakDocument = _document] {
        std::this_thread::sleep_for(100ms); // drawing the first page comes first
        DocumentChanges changes;
        for (std::size_t i = firstPages; i < pages->size(); ++i) {
            const auto document = weakDocument.lock();
            if (!document || document->isDisposed())
                return;
            if (i % firstPages == 0)
                std::this_thread::sleep_for(1ms); // whoever waits for the engine gets it now
            (*pages)[i]->read();
            if (!(*pages)[i]->isSimilar(*pages->front())) {
                changes.layout((*pages)[i]);
                changes.documentLayout();
            }
        }
        if (const auto document = weakDocument.lock())
            changes.raise(*document);
    });
}

PageCache::Pages PageCache::readPages() const
{
    Pages pages = *this->pages();
    for (const PagePtr& page : pages)
        page->read();
    return pages;
}

void PageCache::setPages(Pages pages)
{
    for (std::size_t i = 0; i < pages.size(); ++i)
        pages[i]->setPageNumber(static_cast<quint32>(i + 1));
    _pages.set(std::make_shared<const Pages>(std::move(pages)));
}
