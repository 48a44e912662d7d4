#pragma once

#include <document/IPdfBookmark.h>
#include <framework/Event.h>
#include <framework/Task.h>

#include <functional>
#include <stop_token>
#include <vector>

class IPdfDocument;
class PageSearchQuery;
struct DocumentSearchResult;
struct MarkupHistoryData;
struct MarkupHistoryFilters;

// The functions of an open document that views and view models need.
class IPdfDocForView {
public:
    virtual ~IPdfDocForView() = default;

    virtual QString author() const = 0;

    Event<> docLayoutModified; // pages were added, removed, rotated or moved
    Event<const std::shared_ptr<IPdfDocument>&, const std::shared_ptr<IPdfBookmark>&> bookmarkModified;
    Event<const std::shared_ptr<IPdfDocument>&, const std::shared_ptr<IPdfBookmark>&> bookmarkRemoved;
    Event<const std::shared_ptr<IPdfDocument>&, const std::shared_ptr<IPdfBookmark>&> bookmarkAdded;

    // These never block.
    virtual std::shared_ptr<IPdfPage> getPage(quint32 pageNumber) = 0;
    virtual std::vector<std::shared_ptr<IPdfPage>> getPages() = 0;

    // The functions below may take long. Do not call them on the UI thread.

    // Calls `found` for each match, in the order of the document. The document may be edited during the search.
    virtual void searchText(const QString& pattern, bool isCaseSensitive, bool matchWord,
        const std::function<void(const DocumentSearchResult&)>& found, std::stop_token token = {}) = 0;
    // Returns one level of the outline: the children of `parent`, or the top level.
    virtual std::vector<std::shared_ptr<IPdfBookmark>> searchBookmarks(
        const std::shared_ptr<IPdfBookmark>& parent = nullptr) = 0;
    virtual std::vector<std::shared_ptr<IPdfPage>> searchPages(const PageSearchQuery& query) = 0;
    virtual QString exportXfdf(const QString& documentName) = 0;
    virtual MarkupHistoryData getMarkupHistory(const MarkupHistoryFilters& filters, std::stop_token token = {}) = 0;

    // The callback is called exactly once, whether printing succeeds, fails or is canceled.
    virtual Task<> print(std::function<void()> printCompletedCallback = {}, QString documentName = {}) = 0;
};
