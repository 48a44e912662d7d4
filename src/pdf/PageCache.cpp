#include <pdf/PageCache.h>

#include <engine/PDFDoc.h>

PageCache::PageCache(std::weak_ptr<PdfRuduDocument> document, const rudu::PDFDoc& engine)
{
    Pages pages;
    for (int number = 1, count = engine.pageCount(); number <= count; ++number)
        pages.push_back(std::make_shared<PdfRuduPage>(document, engine.page(number), number));
    setPages(std::move(pages));
}

PageCache::~PageCache()
{
    for (const PagePtr& page : *pages())
        page->release();
}

void PageCache::setPages(Pages pages)
{
    for (std::size_t i = 0; i < pages.size(); ++i)
        pages[i]->setPageNumber(static_cast<quint32>(i + 1));
    _pages.set(std::make_shared<const Pages>(std::move(pages)));
}
