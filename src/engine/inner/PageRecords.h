#pragma once

#include <engine/inner/Cancel.h>
#include <engine/inner/DenseContent.h>
#include <engine/Page.h>

#include <mutex>

namespace rudu::inner {

// What a page paints, in page space. Any number of threads draw it at once, without the document's mutex.
struct PageRecord {
    ListHold content;
    std::shared_ptr<DenseContent> denseContent; // the same, when it is a lot
    // What lies on it, in the page's order: lists of form fields and of other annotations take turns.
    struct Layer {
        ListHold list;
        bool isFields = false;
        std::vector<fz_rect> fillable; // where a reader can enter something
    };
    std::vector<Layer> layers;
    qint64 contentBytes = 0; // about

    int pageNumber = 0; // of its object, which keeps it wherever the page moves
    quint64 contentRevision = 0;
    quint64 revision = 0; // of the document, when annotations and fields were recorded
};
using RecordHold = std::shared_ptr<const PageRecord>;

// The records of the pages that one document showed last.
class PageRecords {
public:
    // Records anew what has changed since the last time. None when it was cancelled.
    RecordHold recordOf(const Page& page, bool keep, Cancel& cancel);
    // The page as it is printed. Some annotations are for the screen only, others for paper.
    RecordHold recordForPaper(const Page& page, Cancel& cancel);
    // Before the mutex is held for long: makes sure that the pages which are shown can still be drawn then.
    void refresh(const PDFDoc& document);
    void clear();

private:
    RecordHold find(int pageNumber);
    void store(const RecordHold& record);

    std::mutex _mutex;
    std::vector<RecordHold> _records; // the last used one at the end
};

} // namespace rudu::inner
