#pragma once

#include <framework/AsyncLock.h>
#include <framework/Range.h>
#include <services/IDirectory.h>

#include <map>
#include <set>

// Small pictures of a document's pages: rendered when they are first asked for, then kept until the page changes, one
// file for each page, whatever size was asked for. Lives on the UI thread.
class ThumbCache : public std::enable_shared_from_this<ThumbCache> {
public:
    // Gives an encoded picture, or nothing.
    using RenderFunc =
        std::function<Task<QByteArray>(quint32 pageId, quint32 width, quint32 height, std::stop_token token)>;

    // Without a folder the pictures stay in memory: those of a protected document must not lie about.
    ThumbCache(RenderFunc renderThumb, std::shared_ptr<IDirectory> directory)
        : _renderThumb(std::move(renderThumb)), _directory(std::move(directory))
    {
    }

    Task<QByteArray> getThumb(quint32 pageId, quint32 width, quint32 height, std::stop_token token = {});

    // Forget pictures that no longer match their pages. One that is being rendered is not kept either.
    Task<> invalidateThumbs(std::set<quint32> pageIds);
    Task<> invalidateRange(Range<quint32> pages);
    Task<> clearCache();

    static QString createCacheId(quint32 pageId); // the name of the page's file
    // Held by everybody who reads or writes a page's file, and never longer: pages of that number in all documents
    // wait.
    static Task<Hold> lock(quint32 pageNumber, std::stop_token token = {});
    static Task<QByteArray> readPicture(std::shared_ptr<IDirectory> directory, quint32 pageId);
    static Task<> writePicture(std::shared_ptr<IDirectory> directory, quint32 pageId, QByteArray picture);

private:
    Task<QByteArray> read(quint32 pageId) const;
    Task<> write(quint32 pageId, QByteArray picture);

    const RenderFunc _renderThumb;
    const std::shared_ptr<IDirectory> _directory;
    std::map<quint32, QByteArray> _pictures; // instead of a folder
    KeyedAsyncLock<quint32> _turns; // a page is rendered by one at a time
    std::set<quint32> _rendering; // pages that did not change since their rendering began
};
