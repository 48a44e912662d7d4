#pragma once

#include <geometry/Orientations.h>

#include <memory>
#include <numeric>
#include <vector>

class IPdfDocument;

struct BuildPageData {
    quint32 pageNumber; // in the source
    PageRotation rotation = PageRotation::None; // that the copy gets
};

// Pages of one document that stand together in the new one.
struct BuildRun {
    std::shared_ptr<IPdfDocument> pdfDocument;
    std::vector<BuildPageData> pages;

    quint32 pageCount() const { return static_cast<quint32>(pages.size()); }
};

// A document to be built from pages of others.
struct BuildDocumentsData {
    std::vector<BuildRun> runs;

    quint32 pageCount() const
    {
        return std::accumulate(runs.begin(), runs.end(), quint32(0),
            [](quint32 count, const BuildRun& run) { return count + run.pageCount(); });
    }
};
