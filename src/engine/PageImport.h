#pragma once

#include <engine/PDFDoc.h>

namespace rudu {

class PageCopies;

// Copies pages of one document into another, one at a time: a long copy can tell how far it is and be given up, and
// others get at both documents meanwhile. It knows all of the pages from the start, so that links and bookmarks lead
// from copy to copy, and what pages share is there once.
class PageImport {
public:
    PageImport(std::shared_ptr<PDFDoc> source, std::shared_ptr<PDFDoc> target, const std::vector<int>& numbers);
    ~PageImport();

    Page copyNext(); // without a place in the document yet
    void finish(); // after the last page: bookmarks that lead to copied pages, and which layers are hidden

private:
    const std::shared_ptr<PDFDoc> _source;
    const std::shared_ptr<PDFDoc> _target;
    std::unique_ptr<PageCopies> _copies;
};

} // namespace rudu
