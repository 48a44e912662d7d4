#pragma once

#include <document/DataBookmark.h>
#include <document/IPdfDocForView.h>
#include <document/MarkupHistory.h>
#include <document/SearchQueries.h>
#include <framework/ModalService.h>

// Interfaces that DocVM implements for the navigation panels. Bookmarks, search results and markup are read on the
// thread pool.

// A bookmark and its descendants.
struct BookmarkBranch {
    std::shared_ptr<IPdfBookmark> bookmark;
    std::vector<BookmarkBranch> children;
};

class IBookmarksDelegate {
public:
    using Bookmark = std::shared_ptr<IPdfBookmark>;

    virtual ~IBookmarksDelegate() = default;

    virtual int getCurrentPage() const = 0;
    virtual int getPageCount() const = 0;
    virtual std::shared_ptr<IPdfPage> getPage(int pageNumber) const = 0; // null if there is no such page
    virtual void gotoBookmark(Bookmark bookmark) = 0;
    virtual Task<Bookmark> addBookmark(std::shared_ptr<DataBookmark> data) = 0;
    virtual Task<> updateBookmark(Bookmark bookmark, std::shared_ptr<DataBookmark> data) = 0;
    virtual Task<> deleteBookmark(Bookmark bookmark) = 0;
    virtual Task<std::vector<BookmarkBranch>> readOutline() = 0;
    virtual Task<bool> notificationsConfirm(QString title, QString message) = 0;
    virtual Task<> modalEnqueue(std::shared_ptr<IDialogOperation> operation) = 0;
};

class IMarkupHistoryVMDelegate {
public:
    virtual ~IMarkupHistoryVMDelegate() = default;

    virtual int getPageCount() const = 0;
    // Scrolls to the region, and keeps the zoom.
    virtual void showRegion(const std::shared_ptr<IPdfPage>& page, const Rectangle2D& region) = 0;
    virtual Task<MarkupHistoryData> getMarkupHistory(MarkupHistoryFilters filters, std::stop_token token) = 0;
    virtual Task<> modalEnqueue(std::shared_ptr<IDialogOperation> operation) = 0;
};

class IDocSearchVMDelegate {
public:
    virtual ~IDocSearchVMDelegate() = default;

    virtual int getCurrentPage() const = 0;
    virtual std::shared_ptr<IPdfPage> getPage(int pageNumber) const = 0; // null if there is no such page
    // Calls `found` on the thread pool for each match, in the order of the document.
    virtual Task<> searchText(QString pattern, bool isCaseSensitive, bool matchWord,
        std::function<void(const DocumentSearchResult&)> found, std::stop_token token) = 0;
    // Scrolls to the first line, and highlights all lines as long as the returned subscription exists.
    virtual Subscription highlightLines(
        const std::shared_ptr<IPdfPage>& page, const std::vector<Rectangle2D>& lines) = 0;
};
