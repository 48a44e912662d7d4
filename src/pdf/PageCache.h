#pragma once

#include <pdf/PdfRuduPage.h>

// The page objects of a document, one for each page, in its order. Reading never waits for the engine; it is changed
// while the engine is held, and then as a whole.
class PageCache {
public:
    using PagePtr = std::shared_ptr<PdfRuduPage>;
    using Pages = std::vector<PagePtr>;

    // Reads the first pages. A long document is on screen before all are read: `readAhead` does that on the pool, and
    // announces the pages that turned out unlike the first one.
    PageCache(std::weak_ptr<PdfRuduDocument> document, const rudu::PDFDoc& engine);
    ~PageCache();
    static void readAhead(const std::shared_ptr<PageCache>& cache);

    std::shared_ptr<const Pages> pages() const { return _pages.get(); }

    // For changes of the order: all pages are read, so that each knows what it stands for.
    Pages readPages(const rudu::PDFDoc& engine);
    // Every page gets the number of its place.
    void setPages(Pages pages);

private:
    Pages createPages(const rudu::PDFDoc& engine, int readCount) const;

    const std::weak_ptr<PdfRuduDocument> _document;
    Published<const Pages> _pages;
};
