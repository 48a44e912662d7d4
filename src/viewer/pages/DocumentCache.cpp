#include <viewer/pages/DocumentCache.h>

#include <document/IPdfPage.h>
#include <framework/Hold.h>
#include <framework/Logger.h>

#include <QElapsedTimer>
#include <QThread>

struct DocumentCache::Request {
    std::shared_ptr<const Piece> piece;
    TaskSource<> turn;
    std::stop_source drawing;

    bool isOnScreen() const { return piece->distance == 0; }
};

namespace {

// Edits and saves find a free core, also while a heavy page keeps the others busy.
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

Task<DocumentCache::Picture> DocumentCache::render(std::shared_ptr<const Piece> piece, std::stop_token token)
{
    const auto self = shared_from_this();
    while (_rasterizer) {
        throwIfCancellationRequested(token);
        const auto request = std::make_shared<Request>(piece);
        const std::stop_callback cancel(token, [&] {
            std::erase(_waiting, request);
            request->turn.cancel();
            request->drawing.request_stop();
        });
        _waiting.push_back(request);
        startNext();
        co_await request->turn.task();
        const Hold place([&] {
            std::erase(_running, request);
            startNext();
        });
        QElapsedTimer timer;
        timer.start();
        try {
            auto picture = co_await draw(_rasterizer, piece, request->drawing.get_token());
            _lastTimes[piece->page->pageNumber()] = timer.elapsed();
            co_return picture;
        } catch (const CanceledError&) {
            throwIfCancellationRequested(token); // else it made way for a piece on the screen, and waits again
        }
    }
    co_return Picture();
}

// Several threads that draw a light page only wait for each other, and those that begin with a new one wait for the one
// that reads it.
bool DocumentCache::mayStart(const Request& request) const
{
    constexpr qint64 heavyMs = 5;
    const auto lastTime = _lastTimes.find(request.piece->page->pageNumber());
    const bool isHeavy = lastTime != _lastTimes.end() && lastTime->second >= heavyMs;
    return isHeavy || std::ranges::none_of(_running, [&](const auto& running) {
        return running->piece->page == request.piece->page;
    });
}

void DocumentCache::startNext()
{
    if (std::ranges::any_of(_waiting, &Request::isOnScreen))
        for (const auto& request : _running) // a heavy page beside the screen would keep threads and engine busy
            if (!request->isOnScreen())
                request->drawing.request_stop();
    while (_running.size() < threadCount()) {
        auto next = _waiting.end();
        for (auto request = _waiting.begin(); request != _waiting.end(); ++request)
            if (mayStart(**request)
                && (next == _waiting.end() || (*request)->piece->distance < (*next)->piece->distance))
                next = request;
        if (next == _waiting.end())
            return;
        _running.push_back(*next);
        _waiting.erase(next);
        _running.back()->turn.complete();
    }
}

Task<DocumentCache::Picture> DocumentCache::draw(
    std::shared_ptr<IPdfRasterizer> rasterizer, std::shared_ptr<const Piece> piece, std::stop_token token)
{
    try {
        const PictureLook look = piece->look;
        auto drawing = rasterizer->rasterize(
            piece->page, piece->bounds, piece->scale, piece->includeAnnotations, piece->highlightForms, token);
        co_await toPool(); // the UI thread gets it without further work
        const ImageContent content = co_await std::move(drawing);
        const QImage image = toImage(content);
        co_return {image, content.revision, look.applyTo(image), look};
    } catch (const ObjectDisposedError&) {
        Logger::write(std::current_exception(), true, QStringLiteral("Document was disposed while render was queued."));
    }
    co_return Picture();
}
