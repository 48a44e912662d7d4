#include <viewer/pages/DocumentCache.h>

#include <document/IPdfPage.h>
#include <framework/Logger.h>
#include <framework/ScopedRelease.h>

#include <QElapsedTimer>
#include <QThread>

struct DocumentCache::Request {
    std::shared_ptr<const Tile> tile;
    TaskSource<> ready;
    std::stop_source drawing;
    QElapsedTimer time; // running since the drawing began
};

namespace {

// Leaves a core free for edits and saves, even while complex pages are being drawn.
std::size_t threadCount()
{
    return std::max(1, QThread::idealThreadCount() - 1);
}

QImage toImage(const ImageContent& content)
{
    if (content.data.isEmpty() || content.width == 0 || content.height == 0)
        return {};
    auto* const data = new QByteArray(content.data); // shared, not copied
    return {reinterpret_cast<const uchar*>(data->constData()), static_cast<int>(content.width),
        static_cast<int>(content.height), static_cast<qsizetype>(content.stride), QImage::Format_RGB32,
        [](void* bytes) { delete static_cast<QByteArray*>(bytes); }, data};
}

} // namespace

DocumentCache::DocumentCache(std::shared_ptr<IPdfRasterizer> rasterizer) : _rasterizer(std::move(rasterizer))
{
    _watch.setSingleShot(true);
    _watch.callOnTimeout([this] { preempt(); });
}

Task<DocumentCache::RenderedTile> DocumentCache::render(std::shared_ptr<const Tile> tile, std::stop_token token)
{
    const auto self = shared_from_this();
    while (_rasterizer) {
        throwIfCancellationRequested(token);
        const auto request = std::make_shared<Request>(tile);
        const std::stop_callback cancel(token, [&] {
            std::erase(_waiting, request);
            request->ready.cancel();
            request->drawing.request_stop();
        });
        _waiting.push_back(request);
        startNext();
        co_await request->ready.task();
        const ScopedRelease slot([&] {
            std::erase(_running, request);
            startNext();
        });
        try {
            auto image = co_await draw(_rasterizer, tile, request->drawing.get_token());
            _drawnPages.insert(tile->page->pageNumber());
            co_return image;
        } catch (const CanceledError&) {
            throwIfCancellationRequested(token);
            // If preempt() has stopped the drawing, the loop starts it again. Otherwise, the page was removed.
            if (!request->drawing.stop_requested())
                throw;
        }
    }
    co_return RenderedTile();
}

bool DocumentCache::isOnScreen(const Request& request)
{
    return request.tile->distance == 0;
}

bool DocumentCache::isWaitingOnScreen() const
{
    return std::ranges::any_of(_waiting, [](const auto& request) { return isOnScreen(*request); });
}

Task<> DocumentCache::prepare(std::shared_ptr<IPdfPage> page, std::stop_token token)
{
    const auto corner = std::make_shared<Tile>();
    corner->page = page;
    corner->bounds = Rectangle2D::fromSquare(page->cropBounds().bottomLeft(), 1);
    try {
        co_await render(corner, std::move(token));
    } catch (const std::exception&) {
        co_return; // rendering the page will report the same failure
    }
}

bool DocumentCache::isNew(const Request& request) const
{
    return !_drawnPages.contains(request.tile->page->pageNumber());
}

bool DocumentCache::isSlow(const Request& request) const
{
    return _slowPages.contains(request.tile->page->pageNumber());
}

bool DocumentCache::canStart(const Request& request) const
{
    const auto isNewToo = [&](const auto& running) { return isNew(*running); };
    return !isNew(request) || std::ranges::none_of(_running, isNewToo); // the engine can parse one page at a time
}

// Stops drawing tiles that are not visible if visible ones are waiting. Also stops pages that take long to parse if
// other pages are waiting, because some pages never finish. Everything that was stopped is drawn later.
void DocumentCache::preempt()
{
    constexpr qint64 longMs = 300;
    const auto isBlocked = [&](const Request& waiting, const Request& running) {
        return waiting.tile->page != running.tile->page && isNew(waiting) && !isSlow(waiting)
            && (isOnScreen(waiting) || !isOnScreen(running));
    };
    const bool isScreenWaiting = isWaitingOnScreen();
    for (const auto& running : _running) {
        const bool takesLong = isNew(*running) && running->time.hasExpired(longMs);
        if (takesLong && std::ranges::any_of(_waiting, [&](const auto& w) { return isBlocked(*w, *running); }))
            _slowPages.insert(running->tile->page->pageNumber());
        else if (isOnScreen(*running) || !isScreenWaiting)
            continue;
        running->drawing.request_stop();
    }
    if (std::ranges::any_of(_running, [&](const auto& running) { return isNew(*running); }))
        _watch.start(longMs);
}

void DocumentCache::startNext()
{
    const auto rank = [this](const Request& request) {
        return std::tuple(!isOnScreen(request), isSlow(request), request.tile->distance);
    };
    while (_running.size() < threadCount()) {
        auto next = _waiting.end();
        for (auto request = _waiting.begin(); request != _waiting.end(); ++request)
            if (canStart(**request) && (next == _waiting.end() || rank(**request) < rank(**next)))
                next = request;
        // While visible tiles are waiting, preempt() would immediately stop a tile that is not visible.
        if (next == _waiting.end() || (!isOnScreen(**next) && isWaitingOnScreen()))
            break;
        (*next)->time.start();
        (*next)->ready.complete();
        _running.push_back(*next);
        _waiting.erase(next);
    }
    preempt();
}

Task<DocumentCache::RenderedTile> DocumentCache::draw(
    std::shared_ptr<IPdfRasterizer> rasterizer, std::shared_ptr<const Tile> tile, std::stop_token token)
{
    try {
        const DisplayStyle style = tile->style;
        auto drawing = rasterizer->rasterize(
            tile->page, tile->bounds, tile->scale, tile->includeAnnotations, tile->highlightForms, token);
        co_await toPool(); // so that the style is not applied on the UI thread
        const ImageContent content = co_await std::move(drawing);
        const QImage image = toImage(content);
        co_return {image, content.revision, style.applyTo(image), style};
    } catch (const ObjectDisposedError&) {
        Logger::write(std::current_exception(), true, QStringLiteral("Document was disposed while render was queued."));
    }
    co_return RenderedTile();
}
