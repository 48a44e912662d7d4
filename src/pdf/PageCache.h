#pragma once

#include <pdf/PdfRuduPage.h>

// The page objects of a document, in the order of its pages. Reading the list never blocks. Functions that change it
// require an EngineLock, and replace it as a whole.
class PageCache {
public:
    using PagePtr = std::shared_ptr<PdfRuduPage>;
    using Pages = std::vector<PagePtr>;

    // Reads all pages, or only the first ones of a long document, so that it is displayed sooner. `readAhead` reads the
    // other pages on the thread pool, and raises events for those that differ from the first page.
    PageCache(std::weak_ptr<PdfRuduDocument> document, const rudu::PDFDoc& engine);
    ~PageCache();
    static void readAhead(const std::shared_ptr<PageCache>& cache);

    std::shared_ptr<const Pages> pages() const { return _pages.get(); }

    // Reads all pages and returns them. Call this before changing their order, because unread page objects find their
    // page by its number.
    Pages readPages(const rudu::PDFDoc& engine);
    // Replaces the list, and renumbers the pages.
    void setPages(Pages pages);

private:
    Pages createPages(const rudu::PDFDoc& engine, int readCount) const;

    const std::weak_ptr<PdfRuduDocument> _document;
    Published<const Pages> _pages;
};
