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

// What views and view models read of an open document.
class IPdfDocForView {
public:
    virtual ~IPdfDocForView() = default;

    virtual QString author() const = 0;

    Event<> docLayoutModified; // pages came, went, turned or moved
    Event<const std::shared_ptr<IPdfDocument>&, const std::shared_ptr<IPdfBookmark>&> bookmarkModified;
    Event<const std::shared_ptr<IPdfDocument>&, const std::shared_ptr<IPdfBookmark>&> bookmarkRemoved;
    Event<const std::shared_ptr<IPdfDocument>&, const std::shared_ptr<IPdfBookmark>&> bookmarkAdded;

    // Never wait for the engine.
    virtual std::shared_ptr<IPdfPage> getPage(quint32 pageNumber) = 0;
    virtual std::vector<std::shared_ptr<IPdfPage>> getPages() = 0;

    // The others may take long: not for the UI thread.

    // Hands over each hit as it is found, in the order of the document. The document may be edited meanwhile.
    virtual void searchText(const QString& pattern, bool isCaseSensitive, bool matchWord,
        const std::function<void(const DocumentSearchResult&)>& found, std::stop_token token = {}) = 0;
    // One level of the outline: the children of `parent`, or the top.
    virtual std::vector<std::shared_ptr<IPdfBookmark>> searchBookmarks(
        const std::shared_ptr<IPdfBookmark>& parent = nullptr) = 0;
    virtual std::vector<std::shared_ptr<IPdfPage>> searchPages(const PageSearchQuery& query) = 0;
    virtual QString exportXfdf(const QString& documentName) = 0;
    virtual MarkupHistoryData getMarkupHistory(const MarkupHistoryFilters& filters, std::stop_token token = {}) = 0;

    // The callback runs exactly once, when printing has ended, however it ended.
    virtual Task<> print(std::function<void()> printCompletedCallback = {}, QString nameWithoutTitle = {}) = 0;
};
