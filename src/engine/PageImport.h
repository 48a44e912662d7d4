#pragma once

#include <engine/PDFDoc.h>

namespace rudu {

class PageCopies;

// Copies pages from one document into another, one page per call. The caller can show progress or cancel in between,
// and other threads can use both documents. All pages are known from the start, so that links and bookmarks lead to the
// copies, and shared resources are copied once.
class PageImport {
public:
    PageImport(std::shared_ptr<PDFDoc> source, std::shared_ptr<PDFDoc> target, const std::vector<int>& numbers);
    ~PageImport();

    Page copyNext(); // not inserted into the document yet
    void finish(); // call after the last page: copies bookmarks and layer visibility

private:
    const std::shared_ptr<PDFDoc> _source;
    const std::shared_ptr<PDFDoc> _target;
    std::unique_ptr<PageCopies> _copies;
};

} // namespace rudu
