#pragma once

#include <pdf/PdfRuduPage.h>

// The page objects of a document, one for each page, in its order. Reading never waits for the engine; it is changed
// while the engine is held, and then as a whole.
class PageCache {
public:
    using PagePtr = std::shared_ptr<PdfRuduPage>;
    using Pages = std::vector<PagePtr>;

    PageCache(std::weak_ptr<PdfRuduDocument> document, const rudu::PDFDoc& engine);
    ~PageCache();

    std::shared_ptr<const Pages> pages() const { return _pages.get(); }

    // Every page gets the number of its place.
    void setPages(Pages pages);

private:
    Published<const Pages> _pages;
};
