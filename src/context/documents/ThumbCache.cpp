#include <context/documents/ThumbCache.h>
#include <framework/Steps.h>

#include <QBuffer>

Task<QByteArray> ThumbCache::getThumb(quint32 pageId, quint32 width, quint32 height, std::stop_token token)
{
    const auto self = shared_from_this();
    const auto turn = co_await _turns.lock(pageId, token);
    co_await toUi();
    if (const auto cached = co_await read(pageId); !cached.isEmpty())
        co_return cached;
    if (token.stop_requested())
        co_return QByteArray();
    _rendering.insert(pageId);
    const auto picture = co_await _renderThumb(pageId, width, height, token);
    if (picture.isEmpty() || token.stop_requested())
        co_return QByteArray();
    if (_rendering.contains(pageId))
        co_await withLoggedFailure(write(pageId, picture)); // a full disk keeps none, but it is shown
    if (_rendering.erase(pageId) == 0)
        co_await invalidateThumbs({pageId}); // it changed while its picture was being written
    co_return picture;
}

Task<> ThumbCache::invalidateThumbs(std::set<quint32> pageIds)
{
    const auto self = shared_from_this();
    co_await toUi();
    for (const quint32 pageId : pageIds) {
        _rendering.erase(pageId);
        _pictures.erase(pageId);
    }
    if (!_directory)
        co_return;
    for (const quint32 pageId : pageIds)
        co_await _directory->remove(createCacheId(pageId));
}

Task<> ThumbCache::invalidateRange(Range<quint32> pages)
{
    const auto self = shared_from_this();
    co_await toUi();
    const auto eraseIn = [&](auto& items) {
        items.erase(items.lower_bound(pages.min()), items.upper_bound(pages.max()));
    };
    eraseIn(_rendering);
    eraseIn(_pictures);
    if (!_directory)
        co_return;
    // Of thousands of pages few have a picture.
    for (const auto& item : co_await _directory->getItems()) {
        const quint32 pageId = item->name().section(u'.', 0, 0).toUInt();
        if (pages.isBetween(pageId) && item->name() == createCacheId(pageId))
            co_await _directory->remove(item->name());
    }
}

Task<> ThumbCache::clearCache()
{
    const auto self = shared_from_this();
    co_await toUi();
    _rendering.clear();
    _pictures.clear();
    if (_directory)
        co_await _directory->deleteAny(QStringLiteral("*.jpg"));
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

Task<QByteArray> ThumbCache::read(quint32 pageId) const
{
    if (_directory) {
        const auto hold = co_await lock(pageId);
        co_return co_await readPicture(_directory, pageId);
    }
    const auto picture = _pictures.find(pageId);
    co_return picture == _pictures.end() ? QByteArray() : picture->second;
}

Task<QByteArray> ThumbCache::readPicture(std::shared_ptr<IDirectory> directory, quint32 pageId)
{
    const auto file = co_await directory->getFile(createCacheId(pageId));
    if (!file)
        co_return QByteArray();
    QBuffer picture;
    picture.open(QIODevice::WriteOnly);
    co_await file->copyTo(picture);
    co_return picture.data();
}

Task<> ThumbCache::write(quint32 pageId, QByteArray picture)
{
    if (_directory) {
        const auto hold = co_await lock(pageId);
        co_await writePicture(_directory, pageId, std::move(picture));
    } else {
        _pictures[pageId] = std::move(picture);
    }
}

Task<> ThumbCache::writePicture(std::shared_ptr<IDirectory> directory, quint32 pageId, QByteArray picture)
{
    const auto file = co_await directory->createFile(createCacheId(pageId), CollisionOption::ReplaceExisting);
    QBuffer content(&picture);
    content.open(QIODevice::ReadOnly);
    co_await file->copyFrom(content);
}
