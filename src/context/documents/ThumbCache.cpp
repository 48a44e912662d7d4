#include <context/documents/ThumbCache.h>
#include <framework/Steps.h>

#include <QBuffer>
#include <QtEndian>

namespace {

// Maximum number of thumbnails that are rendered at the same time. The limit leaves the other threads of the pool to
// the pages in the viewer.
constexpr int maxRenderings = 3;

} // namespace

bool isLargeEnough(const QByteArray& thumb, quint32 width, quint32 height)
{
    constexpr int sizeOffset = 16;
    if (!thumb.startsWith("\x89PNG") || thumb.size() < sizeOffset + 8)
        return true;
    const char* const size = thumb.constData() + sizeOffset;
    return qFromBigEndian<quint32>(size) + 1 >= width || qFromBigEndian<quint32>(size + 4) + 1 >= height;
}

Task<QByteArray> ThumbCache::getThumb(quint32 pageId, quint32 width, quint32 height, std::stop_token token)
{
    const auto self = shared_from_this();
    co_await toUi();
    const auto slot = co_await acquireSlot();
    if (token.stop_requested())
        co_return QByteArray();
    const auto pageLock = co_await _pageLocks.lock(pageId, token);
    co_await toUi();
    if (const auto cached = co_await find(pageId); !cached.isEmpty() && isLargeEnough(cached, width, height))
        co_return cached;
    if (token.stop_requested())
        co_return QByteArray();

    const quint64 lastChange = _lastChange;
    const auto thumb = co_await _renderThumb(pageId, width, height, token);
    co_await toUi();
    if (thumb.isEmpty() || token.stop_requested())
        co_return QByteArray();
    if (isUnchangedSince(pageId, lastChange)) {
        _thumbs[pageId] = thumb;
        withLoggedFailure(updateFolder()).forget(); // in the background, so that the thumbnail is shown sooner
    }
    co_return thumb;
}

Task<ScopedRelease> ThumbCache::acquireSlot()
{
    if (_renderingCount < maxRenderings) {
        ++_renderingCount;
    } else {
        const TaskSource<> slotFreed;
        _waitingRequests.push_back(slotFreed);
        co_await slotFreed.task();
    }
    co_return ScopedRelease([weak = weak_from_this()] {
        postToUi([weak] {
            if (const auto self = weak.lock())
                self->releaseSlot();
        });
    });
}

void ThumbCache::releaseSlot()
{
    if (_waitingRequests.empty()) {
        --_renderingCount;
        return;
    }
    const TaskSource<> next = _waitingRequests.back();
    _waitingRequests.pop_back();
    next.complete();
}

void ThumbCache::invalidateThumbs(const std::set<quint32>& pageIds)
{
    ++_lastChange;
    for (const quint32 pageId : pageIds) {
        _changes[pageId] = _lastChange;
        _thumbs.erase(pageId);
    }
    if (!_directory || pageIds.empty())
        return;
    _outdated.insert(pageIds.begin(), pageIds.end());
    withLoggedFailure(updateFolder()).forget();
}

Task<> ThumbCache::clearCache()
{
    const auto self = shared_from_this();
    co_await toUi();
    _lastClearing = ++_lastChange;
    _thumbs.clear();
    if (!_directory)
        co_return;
    const auto folderLock = co_await _folderLock.lock();
    co_await _directory->deleteAny(QStringLiteral("*.jpg"));
    co_await toUi();
    _outdated.clear();
}

QString ThumbCache::createCacheId(quint32 pageId)
{
    return QStringLiteral("%1.jpg").arg(pageId);
}

Task<ScopedRelease> ThumbCache::lock(quint32 pageNumber, std::stop_token token)
{
    static KeyedAsyncLock<quint32> locks;
    return locks.lock(pageNumber, std::move(token));
}

Task<QByteArray> ThumbCache::find(quint32 pageId) const
{
    const auto thumb = _thumbs.find(pageId);
    if (thumb != _thumbs.end())
        co_return thumb->second;
    if (!_directory || _outdated.contains(pageId))
        co_return QByteArray();
    const quint64 lastChange = _lastChange;
    const auto read = co_await readFile(pageId);
    co_await toUi();
    co_return isUnchangedSince(pageId, lastChange) ? read : QByteArray();
}

bool ThumbCache::isUnchangedSince(quint32 pageId, quint64 lastChange) const
{
    const auto change = _changes.find(pageId);
    return _lastClearing <= lastChange && (change == _changes.end() || change->second <= lastChange);
}

Task<QByteArray> ThumbCache::readFile(quint32 pageId) const
{
    const auto fileLock = co_await lock(pageId);
    co_return co_await readThumb(_directory, pageId);
}

// Deletes the files of changed pages, and writes the new thumbnails.
Task<> ThumbCache::updateFolder()
{
    const auto self = shared_from_this();
    if (!_directory)
        co_return;
    const auto folderLock = co_await _folderLock.lock();
    co_await toUi();
    while (!_outdated.empty() || !_thumbs.empty()) {
        if (!_outdated.empty()) {
            co_await deleteOutdated();
            continue; // pages may have changed meanwhile
        }
        const auto [pageId, thumb] = *_thumbs.begin();
        // If writing fails, for example because the disk is full, the thumbnail is discarded.
        co_await withLoggedFailure(writeFile(pageId, thumb));
        co_await toUi();
        if (const auto written = _thumbs.find(pageId); written != _thumbs.end() && written->second == thumb)
            _thumbs.erase(written);
    }
}

Task<> ThumbCache::deleteOutdated()
{
    const auto outdated = _outdated;
    // Lists the existing files, because only few of thousands of pages may have a thumbnail.
    for (const auto& item : co_await _directory->getItems()) {
        const quint32 pageId = item->name().section(u'.', 0, 0).toUInt();
        if (outdated.contains(pageId) && item->name() == createCacheId(pageId))
            co_await _directory->remove(item->name());
    }
    co_await toUi();
    for (const quint32 pageId : outdated)
        _outdated.erase(pageId);
}

Task<> ThumbCache::writeFile(quint32 pageId, QByteArray thumb) const
{
    const auto fileLock = co_await lock(pageId);
    co_await writeThumb(_directory, pageId, std::move(thumb));
}

// Switches to the thread pool once. Otherwise, each file access would switch there and back, which takes time.
Task<QByteArray> ThumbCache::readThumb(std::shared_ptr<IDirectory> directory, quint32 pageId)
{
    co_await toPool();
    const auto file = co_await directory->getFile(createCacheId(pageId));
    if (!file)
        co_return QByteArray();
    co_return co_await readBytes(file);
}

Task<> ThumbCache::writeThumb(std::shared_ptr<IDirectory> directory, quint32 pageId, QByteArray thumb)
{
    co_await toPool();
    const auto file = co_await directory->createFile(createCacheId(pageId), CollisionOption::ReplaceExisting);
    QBuffer content(&thumb);
    content.open(QIODevice::ReadOnly);
    co_await file->copyFrom(content);
}
