#include <context/documents/ThumbCache.h>
#include <context/documents/ThumbSize.h>
#include <framework/Steps.h>

#include <QBuffer>
#include <QtEndian>

namespace {

// Limit for the thumbnails, so that the other threads of the pool can render pages for the viewer.
constexpr int drawnAtATime = 3;

} // namespace

bool isLargeEnough(const QByteArray& picture, quint32 width, quint32 height)
{
    constexpr int sizeOffset = 16;
    if (!picture.startsWith("\x89PNG") || picture.size() < sizeOffset + 8)
        return true;
    const char* const size = picture.constData() + sizeOffset;
    return qFromBigEndian<quint32>(size) + 1 >= width || qFromBigEndian<quint32>(size + 4) + 1 >= height;
}

Task<QByteArray> ThumbCache::getThumb(quint32 pageId, quint32 width, quint32 height, std::stop_token token)
{
    const auto self = shared_from_this();
    co_await toUi();
    const auto turn = co_await waitForTurn();
    if (token.stop_requested())
        co_return QByteArray();
    const auto pageTurn = co_await _pageTurns.lock(pageId, token);
    co_await toUi();
    if (const auto kept = co_await find(pageId); !kept.isEmpty() && isLargeEnough(kept, width, height))
        co_return kept;
    if (token.stop_requested())
        co_return QByteArray();

    const quint64 lastChange = _lastChange;
    const auto picture = co_await _renderThumb(pageId, width, height, token);
    co_await toUi();
    if (picture.isEmpty() || token.stop_requested())
        co_return QByteArray();
    if (isUnchangedSince(pageId, lastChange)) {
        _pictures[pageId] = picture;
        withLoggedFailure(updateFolder()).forget(); // written in the background, so that it is shown sooner
    }
    co_return picture;
}

Task<Hold> ThumbCache::waitForTurn()
{
    if (_drawingCount < drawnAtATime) {
        ++_drawingCount;
    } else {
        const TaskSource<> turn;
        _waiting.push_back(turn);
        co_await turn.task();
    }
    co_return Hold([weak = weak_from_this()] {
        postToUi([weak] {
            if (const auto self = weak.lock())
                self->endTurn();
        });
    });
}

void ThumbCache::endTurn()
{
    if (_waiting.empty()) {
        --_drawingCount;
        return;
    }
    const TaskSource<> next = _waiting.back();
    _waiting.pop_back();
    next.complete();
}

void ThumbCache::invalidateThumbs(const std::set<quint32>& pageIds)
{
    ++_lastChange;
    for (const quint32 pageId : pageIds) {
        _changes[pageId] = _lastChange;
        _pictures.erase(pageId);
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
    _pictures.clear();
    if (!_directory)
        co_return;
    const auto hold = co_await _folderLock.lock();
    co_await _directory->deleteAny(QStringLiteral("*.jpg"));
    co_await toUi();
    _outdated.clear();
}

QString ThumbCache::createCacheId(quint32 pageId)
{
    return QStringLiteral("%1.jpg").arg(pageId);
}

Task<Hold> ThumbCache::lock(quint32 pageNumber, std::stop_token token)
{
    static KeyedAsyncLock<quint32> locks;
    return locks.lock(pageNumber, std::move(token));
}

Task<QByteArray> ThumbCache::find(quint32 pageId) const
{
    const auto picture = _pictures.find(pageId);
    if (picture != _pictures.end())
        co_return picture->second;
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
    const auto hold = co_await lock(pageId);
    co_return co_await readPicture(_directory, pageId);
}

// Deletes the files of changed pages, and writes the new thumbnails.
Task<> ThumbCache::updateFolder()
{
    const auto self = shared_from_this();
    if (!_directory)
        co_return;
    const auto hold = co_await _folderLock.lock();
    co_await toUi();
    while (!_outdated.empty() || !_pictures.empty()) {
        if (!_outdated.empty()) {
            co_await deleteOutdated();
            continue; // pages may have changed meanwhile
        }
        const auto [pageId, picture] = *_pictures.begin();
        // If this fails, as on a full disk, the thumbnail is not kept.
        co_await withLoggedFailure(writeFile(pageId, picture));
        co_await toUi();
        if (const auto written = _pictures.find(pageId); written != _pictures.end() && written->second == picture)
            _pictures.erase(written);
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

Task<> ThumbCache::writeFile(quint32 pageId, QByteArray picture) const
{
    const auto hold = co_await lock(pageId);
    co_await writePicture(_directory, pageId, std::move(picture));
}

// Switches to the pool only once per thumbnail, because waking one of its threads takes time on the UI thread.
Task<QByteArray> ThumbCache::readPicture(std::shared_ptr<IDirectory> directory, quint32 pageId)
{
    co_await toPool();
    const auto file = co_await directory->getFile(createCacheId(pageId));
    if (!file)
        co_return QByteArray();
    QBuffer picture;
    picture.open(QIODevice::WriteOnly);
    co_await file->copyTo(picture);
    co_return picture.data();
}

Task<> ThumbCache::writePicture(std::shared_ptr<IDirectory> directory, quint32 pageId, QByteArray picture)
{
    co_await toPool();
    const auto file = co_await directory->createFile(createCacheId(pageId), CollisionOption::ReplaceExisting);
    QBuffer content(&picture);
    content.open(QIODevice::ReadOnly);
    co_await file->copyFrom(content);
}
