#pragma once

#include <framework/AsyncLock.h>
#include <framework/Range.h>
#include <services/IDirectory.h>

#include <map>
#include <set>

// Whether a cached thumbnail is large enough to be shown at this size. There is one thumbnail per page, for all views.
// Thumbnails keep the aspect ratio of the page, so it is enough if either the width or the height matches. Images other
// than PNG always count as large enough.
bool isLargeEnough(const QByteArray& thumb, quint32 width, quint32 height);

// Thumbnails of the pages of a document. They are rendered on demand, and kept until the page changes or a larger one
// is needed. Only a few are rendered at the same time, the last requested one first, because it is most likely visible.
// Lives on the UI thread.
class ThumbCache : public std::enable_shared_from_this<ThumbCache> {
public:
    // Returns an encoded image, or an empty array.
    using RenderFunc =
        std::function<Task<QByteArray>(quint32 pageId, quint32 width, quint32 height, std::stop_token token)>;

    // Without a folder, the thumbnails are kept in memory only. This is for password-protected documents.
    ThumbCache(RenderFunc renderThumb, std::shared_ptr<IDirectory> directory)
        : _renderThumb(std::move(renderThumb)), _directory(std::move(directory))
    {
    }

    Task<QByteArray> getThumb(quint32 pageId, quint32 width, quint32 height, std::stop_token token = {});

    // Discards the thumbnails of these pages, including those that are being rendered. Their files are deleted later.
    void invalidateThumbs(const std::set<quint32>& pageIds);
    Task<> clearCache(); // also deletes the files

    static QString createCacheId(quint32 pageId); // file name of the thumbnail, which is a PNG image despite its name
    // Locks the thumbnail file of a page. All documents share one lock per page number, so hold it only while reading
    // or writing the file.
    static Task<ScopedRelease> lock(quint32 pageNumber, std::stop_token token = {});
    static Task<QByteArray> readThumb(std::shared_ptr<IDirectory> directory, quint32 pageId);
    static Task<> writeThumb(std::shared_ptr<IDirectory> directory, quint32 pageId, QByteArray thumb);

private:
    Task<ScopedRelease> acquireSlot();
    void releaseSlot();
    Task<QByteArray> find(quint32 pageId) const;
    bool isUnchangedSince(quint32 pageId, quint64 lastChange) const;
    Task<QByteArray> readFile(quint32 pageId) const;
    Task<> writeFile(quint32 pageId, QByteArray thumb) const;
    Task<> updateFolder();
    Task<> deleteOutdated();

    const RenderFunc _renderThumb;
    const std::shared_ptr<IDirectory> _directory;
    // Thumbnails that are not written to `_directory` yet, or all thumbnails if there is no folder.
    std::map<quint32, QByteArray> _thumbs;
    std::set<quint32> _outdated; // pages whose files are to be deleted
    std::map<quint32, quint64> _changes; // value of `_lastChange` when the page was last changed
    quint64 _lastChange = 0;
    quint64 _lastClearing = 0;

    KeyedAsyncLock<quint32> _pageLocks; // prevents rendering a page twice at the same time
    int _renderingCount = 0;
    std::vector<TaskSource<>> _waitingRequests; // completed when the request may render
    AsyncLock _folderLock;
};
