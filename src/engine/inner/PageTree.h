#pragma once

#include <engine/inner/Document.h>

namespace rudu::inner {

// The order of the pages. The page tree of the file is read once. The first change makes all pages direct children of
// the root, so that each change affects only one array. The page objects stay the same.
class PageTree {
public:
    explicit PageTree(const PDFDoc& document);

    // Returns the pages in the file's tree. `trustsCounts` is faster, but may return inner nodes as pages.
    static std::vector<ObjPtr> read(const PDFDoc& document, bool trustsCounts = false);

    int count() const { return int(_state.pages->size()); }
    Page page(int number);
    int numberOf(const Page& page); // 0 if the page is not in the tree

    // Rewrites the page tree, so that MuPDF and other software read the same pages as this program. This does not count
    // as a change of the document.
    void normalize();
    void insert(int before, const Page& page);
    void remove(int number);
    void reorder(int first, const std::vector<int>& numbers);

private:
    std::size_t lostPages() const;
    Obj flattenTree();
    void moveLabels(int firstIndex, int offset);
    void reorderLabels(int first, const std::vector<int>& numbers);

    ReadLock _lock;
    const PDFDoc& _document;
    State& _state;
};

} // namespace rudu::inner
