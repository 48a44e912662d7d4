#pragma once

#include <document/DataBookmark.h>
#include <document/IPdfDocForView.h>
#include <document/MarkupHistory.h>
#include <document/SearchQueries.h>
#include <framework/ModalService.h>

// What the panels that lead through a document ask of its view model. Bookmarks, hits and markup are read on the pool.

class IBookmarksDelegate {
public:
    using Bookmark = std::shared_ptr<IPdfBookmark>;

    virtual ~IBookmarksDelegate() = default;

    virtual int getCurrentPage() const = 0;
    virtual int getPageCount() const = 0;
    virtual std::shared_ptr<IPdfPage> getPage(int pageNumber) const = 0; // null when there is none
    virtual void gotoBookmark(Bookmark bookmark) = 0;
    virtual Task<Bookmark> addBookmark(std::shared_ptr<DataBookmark> data, Bookmark parent) = 0;
    virtual Task<> updateBookmark(Bookmark bookmark, std::shared_ptr<DataBookmark> data) = 0;
    virtual Task<> deleteBookmark(Bookmark bookmark) = 0;
    virtual Task<std::vector<Bookmark>> searchBookmarks(Bookmark parent) = 0;
    virtual Task<bool> notificationsConfirm(QString title, QString message) = 0;
    virtual Task<> modalEnqueue(std::shared_ptr<IDialogOperation> operation) = 0;
};

class IMarkupHistoryVMDelegate {
public:
    virtual ~IMarkupHistoryVMDelegate() = default;

    virtual void changePageWithHistory(int pageNumber) = 0;
    virtual Task<MarkupHistoryData> getMarkupHistory(MarkupHistoryFilters filters, std::stop_token token) = 0;
    virtual Task<> modalEnqueue(std::shared_ptr<IDialogOperation> operation) = 0;
};

class IDocSearchVMDelegate {
public:
    virtual ~IDocSearchVMDelegate() = default;

    virtual void changePageWithHistory(int pageNumber) = 0;
    // `found` gets each hit on the pool, in the order of the document.
    virtual Task<> searchText(QString pattern, bool isCaseSensitive, bool matchWord,
        std::function<void(const DocumentSearchResult&)> found, std::stop_token token) = 0;
    // Shown as long as the handle is held; nothing without a view.
    virtual Subscription highlightRegion(int pageNumber, const Rectangle2D& region) = 0;
};
