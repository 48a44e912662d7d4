#pragma once

#include <geometry/Orientations.h>

#include <memory>
#include <numeric>
#include <vector>

class IPdfDocument;

struct BuildPageData {
    quint32 pageNumber; // in the source document
    PageRotation rotation = PageRotation::None; // added to the page's own rotation
};

// Consecutive pages of the new document that come from the same source document.
struct BuildRun {
    std::shared_ptr<IPdfDocument> pdfDocument;
    std::vector<BuildPageData> pages;

    quint32 pageCount() const { return static_cast<quint32>(pages.size()); }
};

// Describes a new document that is assembled from pages of other documents.
struct BuildDocumentsData {
    std::vector<BuildRun> runs;

    quint32 pageCount() const
    {
        return std::accumulate(runs.begin(), runs.end(), quint32(0),
            [](quint32 count, const BuildRun& run) { return count + run.pageCount(); });
    }
};
