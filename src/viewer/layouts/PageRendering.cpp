#include <viewer/layouts/PageRendering.h>

#include <framework/Collections.h>
#include <framework/Delay.h>

#include <QElapsedTimer>
#include <QPropertyAnimation>
#include <QQuickItem>

using namespace std::chrono_literals;

namespace {

constexpr qint64 backgroundTimeLimitMs = 300; // time limit for the low-resolution images of all pages

// Waits for all tasks. Reports failures instead of throwing, so that the other images are still shown.
Task<> waitForAll(std::vector<Task<>> renders)
{
    for (const auto& render : renders) {
        try {
            co_await render;
        } catch (...) {
            reportFailure(std::current_exception());
        }
    }
}

// Returns areas of the size of the view, in rings around it, the innermost ring first.
std::vector<Rectangle2D> ringsAround(const Rectangle2D& view, int rings)
{
    std::vector<Rectangle2D> areas;
    const auto add = [&](int column, int row) {
        areas.push_back(view + Point2D(column * view.width(), row * view.height()));
    };
    for (int ring = 1; ring <= rings; ++ring) {
        for (const int row : {ring, -ring})
            for (int column = 1 - ring; column < ring; ++column)
                add(column, row);
        for (const int column : {ring, -ring})
            for (int row = 1 - ring; row < ring; ++row)
                add(column, row);
        for (const int row : {ring, -ring})
            for (const int column : {ring, -ring})
                add(column, row);
    }
    return areas;
}

} // namespace

PageRendering::PageRendering(QQuickItem& canvas) : _canvas(canvas)
{
    _canvas.setOpacity(0);
}

PageRendering::~PageRendering()
{
    _lifetime.request_stop();
    _pass.request_stop();
}

void PageRendering::start(std::chrono::milliseconds pause)
{
    if (!_isStarting)
        run(pause).forget();
}

void PageRendering::startNow()
{
    run(0ms).forget();
}

Task<> PageRendering::run(std::chrono::milliseconds pause)
{
    const auto lifetime = _lifetime.get_token();
    _isStarting = true;
    co_await delay(pause, lifetime);
    throwIfCancellationRequested(lifetime);
    _isStarting = false;

    _pass.request_stop();
    _pass = {};
    const auto token = _pass.get_token(); // also canceled by the destructor
    for (const auto& page : _view.pages)
        if (page->state() == PageRenderMode::Virtualized)
            page->disposeBitmaps(false);

    // In a fast fling, the view moves by more than its size between two runs of this function. The user scrolls past
    // the areas ahead before they are drawn, so drawing them starts later.
    const Rectangle2D before = std::exchange(_renderedViewport, _view.viewport);
    const bool isFastFling = !before.intersectsWith(_view.viewport);

    co_await waitForAll(renderVisible());
    throwIfCancellationRequested(token);
    fadeIn(0ms);
    drawn();
    co_await delay(isFastFling ? 50ms : 1ms, token);
    throwIfCancellationRequested(token);
    for (const auto& page : _view.pages)
        if (page->state() >= PageRenderMode::InRange)
            page->disposeObsoleteSegments(_view.scale);
    co_await waitForAll(renderAhead());
    throwIfCancellationRequested(token);
    co_await delay(1ms, token);
    throwIfCancellationRequested(token);
    QElapsedTimer time;
    time.start();
    for (const auto& page : pagesOutward()) {
        if (time.hasExpired(backgroundTimeLimitMs))
            break;
        const std::vector<Task<>> background{page->renderBackground()};
        co_await waitForAll(background);
        throwIfCancellationRequested(token);
    }
}

std::vector<Task<>> PageRendering::renderVisible() const
{
    std::vector<Task<>> renders;
    for (const auto& page : _view.pages)
        if (page->state() == PageRenderMode::Visible)
            renders.push_back(page->render(_view.viewport, true));
    return renders;
}

std::vector<Task<>> PageRendering::renderAhead() const
{
    std::vector<Task<>> renders;
    for (const Rectangle2D& area : ringsAround(_view.viewport, _view.rings))
        for (const auto& page : _view.pages)
            if (page->state() >= PageRenderMode::InRange
                && area.intersectsWith(page->screenBounds().scale(_view.scale)))
                renders.push_back(page->render(area, false));
    return renders;
}

PageRendering::Pages PageRendering::pagesOutward() const
{
    const auto current = std::ranges::find(_view.pages, _view.currentPage, &IDocumentViewerPage::pageNumber);
    Pages pages;
    if (current != _view.pages.end())
        for (const int index :
            oscillate(static_cast<int>(_view.pages.size()), static_cast<int>(current - _view.pages.begin())))
            pages.push_back(_view.pages[index]);
    return pages;
}

// Shows the canvas, which is transparent until something is drawn.
void PageRendering::fadeIn(std::chrono::milliseconds duration)
{
    if (std::exchange(_isShown, true))
        return;
    auto* fade = new QPropertyAnimation(&_canvas, "opacity", &_canvas);
    fade->setEndValue(1);
    fade->setDuration(static_cast<int>(duration.count()));
    fade->setEasingCurve(QEasingCurve::OutExpo);
    fade->start();
}

void PageRendering::fadeInSoon()
{
    fadeInLater().forget();
}

Task<> PageRendering::fadeInLater()
{
    const auto lifetime = _lifetime.get_token();
    co_await delay(250ms, lifetime);
    throwIfCancellationRequested(lifetime);
    fadeIn(200ms);
}
