#pragma once

#include <framework/Event.h>

#include <map>
#include <memory>
#include <vector>

class DocumentViewer;
class DocumentViewerPage;

// Marks the measuring regions of the pages in view. Whoever presses the mark of one selects it, to rename it, to change
// its scale or to delete it.
class RegionMarks {
public:
    void show(DocumentViewer& viewer, const std::vector<std::shared_ptr<DocumentViewerPage>>& pages);

private:
    struct PageMarks;

    std::map<std::shared_ptr<DocumentViewerPage>, std::shared_ptr<PageMarks>> _pages;
};
