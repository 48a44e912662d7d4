#pragma once

#include <framework/AsyncLock.h>
#include <services/IDirectory.h>

#include <set>

// Small pictures of a document's pages: rendered when they are first asked for, then kept until the page changes, one
// file for each page, whatever size was asked for. Used on the UI thread.
class ThumbCache {
public:
    // Gives an encoded picture, or nothing.
    using RenderFunc =
        std::function<Task<QByteArray>(quint32 pageId, quint32 width, quint32 height, std::stop_token token)>;

    // Without a folder the pictures stay in memory: those of a protected document must not lie about.
    ThumbCache(RenderFunc renderThumb, std::shared_ptr<IDirectory> directory);

    Task<QByteArray> getThumb(quint32 pageId, quint32 width, quint32 height, std::stop_token token = {});

    // Forget what no longer matches its page. Page counts are those after the change.
    Task<> invalidateThumbs(std::set<quint32> pageIds);
    Task<> insert(quint32 startPage, quint32 pageCount);
    Task<> duplicate(quint32 insertBefore, quint32 pageCount);
    Task<> reorder(std::vector<quint32> pagesBefore);
    Task<> remove(std::vector<quint32> pageIds, quint32 pageCount);
    Task<> clearCache();

    static QString createCacheId(quint32 pageId); // the name of the page's file
    // Held by everybody who reads or writes a page's file.
    static Task<Hold> lock(quint32 pageNumber, std::stop_token token = {});
};
