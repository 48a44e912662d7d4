#pragma once

#include <engine/inner/Document.h>

namespace rudu::inner {

// The order of the pages. Reading walks the file's tree once. The first change hangs all pages on its root; from then
// on a change is one step in one list. The pages themselves stay the objects that they are.
class PageTree {
public:
    explicit PageTree(const PDFDoc& document);

    // As they are in the file's tree.
    static std::vector<ObjHold> read(const PDFDoc& document, bool isTrusting = false);

    int count() const { return int(_state.pages->size()); }
    Page page(int number);
    int numberOf(const Page& page); // 0 when it is not in the tree

    // Leaves a tree that means the same to everyone, MuPDF included. That is no change that anybody made.
    void straighten();
    void insert(int before, const Page& page);
    void remove(int number);
    void reorder(int first, const std::vector<int>& numbers);

private:
    std::size_t lostPages() const;
    Obj flatRoot();
    void moveLabels(int firstIndex, int shift);
    void reorderLabels(int first, const std::vector<int>& numbers);

    ReadLock _lock;
    const PDFDoc& _document;
    State& _state;
};

} // namespace rudu::inner
