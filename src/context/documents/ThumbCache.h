#pragma once

#include <framework/AsyncLock.h>
#include <framework/Range.h>
#include <services/IDirectory.h>

#include <map>
#include <set>

// Small pictures of a document's pages: drawn when they are first asked for, then kept until the page changes or
// somebody needs a larger one. A few are drawn at a time, the last asked for first: it is in view. Lives on the UI
// thread.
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

    // Pictures that no longer match their pages are given to nobody from now on. One that is being drawn is not kept
    // either. Their files follow.
    void invalidateThumbs(const std::set<quint32>& pageIds);
    Task<> clearCache(); // the files are gone, too

    static QString createCacheId(quint32 pageId); // the name of the page's file
    // Held by everybody who reads or writes a page's file, and never longer: pages of that number in all documents
    // wait.
    static Task<Hold> lock(quint32 pageNumber, std::stop_token token = {});
    static Task<QByteArray> readPicture(std::shared_ptr<IDirectory> directory, quint32 pageId);
    static Task<> writePicture(std::shared_ptr<IDirectory> directory, quint32 pageId, QByteArray picture);

private:
    Task<Hold> waitForTurn();
    void endTurn();
    Task<QByteArray> find(quint32 pageId) const;
    bool isUnchangedSince(quint32 pageId, quint64 lastChange) const;
    Task<QByteArray> readFile(quint32 pageId) const;
    Task<> writeFile(quint32 pageId, QByteArray picture) const;
    Task<> updateFolder();
    Task<> deleteOutdated();

    const RenderFunc _renderThumb;
    const std::shared_ptr<IDirectory> _directory;
    std::map<quint32, QByteArray> _pictures; // all without a folder, else those that it lacks yet
    std::set<quint32> _outdated; // pages whose files are to be deleted
    std::map<quint32, quint64> _changes; // which change of the document was the page's last
    quint64 _lastChange = 0;
    quint64 _lastClearing = 0;

    KeyedAsyncLock<quint32> _pageTurns; // a page is drawn by one at a time
    int _drawingCount = 0;
    std::vector<TaskSource<>> _waiting; // for their turn to draw
    AsyncLock _folderLock;
};
