#pragma once

#include <engine/inner/Cancel.h>
#include <engine/inner/DenseContent.h>
#include <engine/Page.h>

#include <mutex>

namespace rudu::inner {

// Display lists of a page, in page space. Any number of threads can draw them at the same time, without locking the
// document.
struct PageDisplayList {
    DisplayListPtr content;
    std::shared_ptr<DenseContent> denseContent; // the same content, divided into rows, if it has very many elements
    // Annotations in z-order. Consecutive form fields share a layer, and so do consecutive other annotations.
    struct Layer {
        DisplayListPtr list;
        bool isFields = false;
        std::vector<fz_rect> fillable; // rectangles of the fields that can be filled in
    };
    std::vector<Layer> layers;
    qint64 contentBytes = 0; // estimated size of the content

    int pageNumber = 0; // object number of the page, which does not change when the page is moved
    quint64 contentRevision = 0;
    quint64 revision = 0; // revision of the document when annotations and fields were recorded
};
using PageDisplayListPtr = std::shared_ptr<const PageDisplayList>;

// Cache with the display lists of a document's most recently shown pages.
class DisplayListCache {
public:
    // Returns the display lists of a page. Records those that are missing or outdated. Stores them in the cache if
    // `keep` is set, if the cache contains an older version, or if they are very large and there is room for them.
    // Returns null if it was canceled.
    PageDisplayListPtr forPage(const Page& page, bool keep, Cancel& cancel);
    // Records a page for printing. Some annotations are only visible on the screen, others only on paper.
    PageDisplayListPtr forPrinting(const Page& page, Cancel& cancel);
    // Updates all cached lists. Call this before locking the document for a long time, so that the visible pages can
    // still be drawn meanwhile.
    void refresh(const PDFDoc& document);
    void clear();

private:
    PageDisplayListPtr find(int pageNumber);
    void store(const PageDisplayListPtr& displayList, bool isRecent); // if not recent, it is evicted first

    std::mutex _mutex;
    std::vector<PageDisplayListPtr> _displayLists; // the most recently used one at the end
};

} // namespace rudu::inner
