#include <viewer/layouts/DocumentViewerScrollBase.h>

#include <drawing/Conversions.h>
#include <framework/Guard.h>
#include <viewer/surface/ViewerHighlight.h>

#include <QPropertyAnimation>
#include <QQuickWindow>
#include <QScopedValueRollback>

using namespace std::chrono_literals;

namespace {

constexpr double scalePrecision = 1e-5;
constexpr auto waitForScroll = 5ms;
constexpr auto waitForZoom = 500ms; // avoids drawing tiles for intermediate scales
constexpr auto waitForKeyboard = 500ms; // for the on-screen keyboard to close after a text field has lost the focus
constexpr int unitsAhead = 7; // size of the area that is drawn ahead, as a multiple of the view
constexpr int unitsAheadAtLargestZoom = 3;

} // namespace

DocumentViewerScrollBase::DocumentViewerScrollBase(bool isChild) : _isChild(isChild)
{
    _subscriptions.push_back(_scroller.loaded.subscribe([this] { onLoaded(); }));
    _subscriptions.push_back(_scroller.unloaded.subscribe([this] {
        _rendering.stop();
        _currentView = {};
    }));
    _subscriptions.push_back(_scroller.resized.subscribe([this] { onResized(); }));
    _subscriptions.push_back(_scroller.suspensionChanged.subscribe([this] { suspensionChanged(); }));
    _subscriptions.push_back(_scroller.viewChanged.subscribe([this] {
        if (_scroller.isLoaded())
            onViewChanged(_scroller.view(), _scroller.zoom());
    }));
    _subscriptions.push_back(_rendering.drawn.subscribe([this] { drawn(); }));
    _typingPause.setSingleShot(true);
    _typingPause.setInterval(waitForKeyboard);
    QObject::connect(&_typingPause, &QTimer::timeout, &_typingPause, [this] { fitAfterTyping(); });
}

DocumentViewerScrollBase::~DocumentViewerScrollBase()
{
    _lifetime.request_stop();
    _rendering.stop();
    for (const auto& page : _nearPages) // resets the pages, because the viewer may pass them to another layout
        unloadPage(*page);
}

void DocumentViewerScrollBase::unloadPage(IDocumentViewerPage& page)
{
    page.updateView({}, {}, {}, _scale);
    page.updateContainer(_scroller.canvas());
    page.disposeBitmaps(true);
}

Rectangle2D DocumentViewerScrollBase::extent() const
{
    return {0, 0, std::max(_scroller.canvasSize().width() * _scale, _scroller.width()),
        std::max(_scroller.canvasSize().height() * _scale, _scroller.height())};
}

void DocumentViewerScrollBase::setMargin(double width)
{
    if (width == _scroller.margin())
        return;
    _scroller.setMargin(width);
    if (_scroller.isLoaded())
        onResized();
}

void DocumentViewerScrollBase::setScale(double scale)
{
    if (equalTo(scale, _scale, scalePrecision))
        return;
    // Zooms around the center of the view. During a jump, `_currentView` is already the view at its destination.
    if (_scroller.isLoaded())
        zoomTo(
            (_currentView.center() + Point2D(_scroller.margin() / 2, 0) - _scroller.padding(_scale)) / _scale, scale);
    else
        _scale = scale;
}

void DocumentViewerScrollBase::setScaleRange(const Range<double>& range)
{
    _smallestScale = range.min();
    _scroller.setZoomRange(range);
    extendZoomRange(_fitted ? _fitted->scale : range.min());
}

// Extends the zoom range down to this scale, because a fitted page may be smaller than the minimum zoom.
void DocumentViewerScrollBase::extendZoomRange(double scale)
{
    _scroller.setZoomRange({std::min(scale, _smallestScale), scaleRange().max()});
}

void DocumentViewerScrollBase::setFitMode(PageFitMode mode)
{
    _fitMode = mode;
    if (_scroller.isLoaded())
        goTo(_currentPage, mode, true);
}

void DocumentViewerScrollBase::apply(Pages pages, PageFitMode)
{
    for (const auto& page : _nearPages)
        if (std::ranges::find(pages, page) == pages.end())
            unloadPage(*page);
    _pages = std::move(pages);
    // The first page may be a placeholder next to a cover, with the page number 0.
    _currentPage = _pages.empty() ? 0 : std::max(1, _pages.front()->pageNumber());
    apply();
}

void DocumentViewerScrollBase::apply()
{
    if (_scroller.isJumping()) // the destination of the jump refers to the old layout
        _scroller.stop();
    _scroller.setCanvasSize(applyLayout(_pages));
    if (_fitted)
        _fitted->view = {}; // refers to the old layout
    if (!_scroller.isLoaded())
        return;
    updatePages(_scroller.view(), _scroller.zoom());
    _rendering.start(waitForScroll);
}

void DocumentViewerScrollBase::update()
{
    if (!_scroller.isLoaded())
        return;
    updatePages(_currentView, _scale); // during a jump, `_currentView` is the view at its destination
    _rendering.startNow();
}

Point2D DocumentViewerScrollBase::nextScreen(int direction) const
{
    constexpr double line = 48;
    constexpr double precision = 1;
    const double top = _viewport.minY();
    const double height = _viewport.height();
    std::vector<Rectangle2D> rows;
    for (const auto& page : _nearPages) {
        const Rectangle2D bounds = page->screenBounds().scale(_scale);
        if (rows.empty() || bounds.minY() > rows.back().maxY() - precision)
            rows.push_back(bounds);
        else // in the same row as the previous page
            rows.back() = rows.back().unite(bounds);
    }
    std::optional<Rectangle2D> next; // first row in this direction that is not completely visible
    for (const Rectangle2D& row : rows)
        if (direction > 0 ? !next && row.maxY() > top + height + precision : row.minY() < top - precision)
            next = row;
    if (!next || next->height() > height)
        return {_viewport.minX(), top + direction * std::max(height - line, line)};
    const double start = direction > 0 ? next->minY() : next->maxY() - height;
    const auto first = std::ranges::find_if(rows, [&](const auto& row) { return row.minY() > start - precision; });
    return {_viewport.minX(), first->minY()};
}

bool DocumentViewerScrollBase::isFitted() const
{
    return _fitted && !_pages.empty() && equalTo(_fitted->scale, _scale, scalePrecision);
}

void DocumentViewerScrollBase::showPage(int position, bool useAnimations)
{
    if (!_scroller.isLoaded() || _pages.empty() || isFitted())
        return goTo(position, _fitMode, useAnimations);
    Point2D offset = fitPage(indexOf(position), _scroller.view(), PageFitMode::Zoom).offset;
    if (_pages[indexOf(position)]->screenBounds().width() * _scale > _scroller.width() - _scroller.margin())
        offset.x = _currentView.minX(); // keep the horizontal position
    changeView(offset, {}, useAnimations, position);
}

void DocumentViewerScrollBase::goTo(int position, PageFitMode mode, bool useAnimations)
{
    _fitMode = mode;
    if (!_scroller.isLoaded()) {
        _startPage = position;
        _startView.reset();
        return;
    }
    if (_pages.empty())
        return;
    fit(indexOf(position), {}, useAnimations);
}

void DocumentViewerScrollBase::fit(int pageIndex, std::optional<double> top, bool useAnimations)
{
    View view = fitPage(pageIndex, _scroller.view(), _fitMode);
    if (top)
        view.offset.y = *top * *view.scale;
    _fitted = {pageIndex, top, {}, *view.scale}; // set before the change, because its listeners may call isFitted()
    extendZoomRange(*view.scale);
    changeView(view.offset, view.scale, useAnimations, pageIndex + 1);
    _fitted = {pageIndex, top, _currentView, _scale};
}

void DocumentViewerScrollBase::goTo(const Point2D& scrollOffset, bool useAnimations)
{
    const auto startScale = _startView ? _startView->scale : std::nullopt;
    changeView(scrollOffset, startScale, useAnimations);
}

void DocumentViewerScrollBase::goTo(int position, const Rectangle2D& region, double padding, bool highlight)
{
    Guard::isValid(_scroller.isLoaded(), QStringLiteral("View must be loaded before changing the view."));
    if (!_pages.empty())
        zoomToRegion(*_pages[indexOf(position)], region, padding, highlight);
}

void DocumentViewerScrollBase::goTo(int position, double scale, const Point2D& pagePoint, bool useAnimations)
{
    if (_pages.empty())
        return;
    const auto& page = _pages[indexOf(position)];
    const Point2D corner = pagePoint.transform(page->layoutMatrix()) * scale;
    changeView(corner + _scroller.padding(scale), scale, useAnimations, position);
}

void DocumentViewerScrollBase::updateOffset(const Rectangle2D& viewport, PageFitMode mode, bool useAnimation)
{
    Guard::isValid(_isChild, QStringLiteral("Layout must be a child."));
    _offset = viewport.start();
    goTo(1, mode, useAnimation);
}

Point2D DocumentViewerScrollBase::cornerOn(const IDocumentViewerPage& page) const
{
    const Point2D corner = _viewport.start() - _offset - _scroller.padding(_scale);
    return (corner / _scale).transform(page.layoutMatrix().inverse());
}

void DocumentViewerScrollBase::changeView(
    const Point2D& offset, std::optional<double> scale, bool useAnimations, std::optional<int> position)
{
    if (!_scroller.isLoaded()) {
        if (!position && _startView)
            position = _startView->position;
        _startView = {offset, scale, _startView && _startView->isFitted, position};
        _startPage.reset();
        return;
    }
    const double zoom = scaleRange().fitIn(scale.value_or(_scale));
    const Point2D end = _scroller.limit(offset, zoom);
    if (position) {
        _navigationTarget = {{}, end.y, zoom};
        for (const int index : findPageIndicesInRow(indexOf(*position)))
            _navigationTarget.pageNumbers.push_back(_pages[index]->pageNumber());
    }
    const QScopedValueRollback isFinal(_isScaleFinal, true);
    _scroller.changeView(offset, zoom, useAnimations);
    if (_scroller.isJumping()) // prepare the pages at the destination
        onViewChanged(Rectangle2D::from(end, _scroller.width(), _scroller.height()), zoom);
    _isJumpReported = _scroller.isJumping();
    // If several pages at the end of the document are visible together, going to another one of them does not scroll.
    // So `_currentPage` has to be updated here.
    if (position && !_isChild && !_navigationTarget.contains(_currentPage))
        update();
}

void DocumentViewerScrollBase::onLoaded()
{
    const auto page = std::exchange(_startPage, {});
    const auto view = std::exchange(_startView, {});
    if (page)
        goTo(*page, _fitMode, false);
    else if (view)
        restore(*view);
    else
        onViewChanged(_scroller.view(), _scroller.zoom());
    _rendering.fadeInSoon();
}

void DocumentViewerScrollBase::beginFitted()
{
    if (_startView)
        _startView->isFitted = _fitMode != PageFitMode::Zoom;
}

void DocumentViewerScrollBase::restore(const View& view)
{
    if (view.isFitted)
        _fitted = {0, {}, {}, *view.scale};
    extendZoomRange(view.scale.value_or(_scale));
    changeView(view.offset, view.scale, false, view.position);
    if (view.isFitted && !_pages.empty())
        fit(indexOf(view.position.value_or(_currentPage)), _currentView.minY() / _scale, false);
}

// Fits the page again if it was fitted before, because many windows get their final size only after they are shown, and
// tablets are rotated. If the user has scrolled since, keeps the scroll position.
void DocumentViewerScrollBase::onResized()
{
    const bool isMoved = isFitted() && !_fitted->view.equals(_currentView, 1);
    if (!isFitted() || (isMoved && _fitMode == PageFitMode::Zoom) || keepsScale()) {
        if (equalTo(_currentView.minY(), _navigationTarget.top, 1)) // the user has not scrolled
            _navigationTarget.top = _scroller.view().minY();
        onViewChanged(_scroller.view(), _scroller.zoom());
    } else if (hasLostHeight(_currentView))
        fit(indexOf(_currentPage), {}, false);
    else if (isMoved)
        fit(indexOf(_currentPage), _currentView.minY() / _scale, false);
    else
        fit(_fitted->pageIndex, _fitted->top, false);
}

bool DocumentViewerScrollBase::isTypedOn() const
{
    const auto* const focused = _scroller.window()->activeFocusItem();
    return (_typingPause.isActive() && hasLostHeight(_currentView))
        || (focused && _scroller.isAncestorOf(focused)
            && focused->flags().testFlag(QQuickItem::ItemAcceptsInputMethod));
}

// Whether to keep the scale, because the user is typing on a page and the on-screen keyboard has reduced the height of
// the view.
bool DocumentViewerScrollBase::keepsScale()
{
    if (!isTypedOn() || !hasLostHeight(_scroller.view()))
        return false;
    QObject::connect(_scroller.window(), &QQuickWindow::activeFocusItemChanged, &_typingPause,
        qOverload<>(&QTimer::start), Qt::UniqueConnection);
    return true;
}

// Whether the view has lost height since the page was fitted, but is still as wide. Always false for FitWidth, where
// the height does not matter.
bool DocumentViewerScrollBase::hasLostHeight(const Rectangle2D& view) const
{
    return isFitted() && _fitMode != PageFitMode::FitWidth && view.width() == _fitted->view.width()
        && view.height() < _fitted->view.height();
}

// Fits the page if the view has not regained its height after the end of typing. The keyboard may have stayed open, or
// the user may have reduced the height of the window.
void DocumentViewerScrollBase::fitAfterTyping()
{
    if (isSuspended())
        _typingPause.start();
    else if (_scroller.isLoaded() && hasLostHeight(_currentView))
        onResized();
}

void DocumentViewerScrollBase::onViewChanged(const Rectangle2D& view, double scale)
{
    Guard::isPositive(scale, "scale");
    const bool isFirst = _currentView.isEmpty();
    const bool isSameScale = isFirst || equalTo(scale, _scale, scalePrecision);
    if (!_isChild && !isFirst && isSameScale && view.equals(_currentView, 0.01)) {
        // The end of a jump is also reported, because items over the pages still have the positions from before.
        if (std::exchange(_isJumpReported, false))
            viewportChanged(*this, _viewport, _scale);
        return;
    }
    _currentView = view;
    _scale = scale;
    updatePages(view, scale);
    _rendering.start(isFirst ? 0ms : isSameScale || _isScaleFinal ? waitForScroll : waitForZoom);
}

void DocumentViewerScrollBase::updatePages(const Rectangle2D& view, double scale)
{
    _rendering.stop();
    const int units = scaleRange().max() > scale ? unitsAhead : unitsAheadAtLargestZoom;
    const Rectangle2D viewport = view + _offset;
    const Rectangle2D fieldRange = viewport.scale(units, viewport.center());
    const Rectangle2D virtualRange = viewport.scale(unitsAhead * units, viewport.center());
    const Rectangle2D nearby = virtualRange.scale(1 / scale);
    _nearPages.clear();
    for (const auto& page : _pages) {
        if (page->state() == PageRenderMode::OutOfRange && !nearby.intersectsWith(page->screenBounds()))
            continue;
        page->updateView(viewport, fieldRange, virtualRange, scale);
        page->updateContainer(_scroller.canvas());
        if (page->state() == PageRenderMode::OutOfRange)
            page->disposeBitmaps(true);
        else
            _nearPages.push_back(page);
    }
    reportViewport(viewport, scale, units / 2);
}

void DocumentViewerScrollBase::reportViewport(const Rectangle2D& viewport, double scale, int ringsAhead)
{
    std::vector<int> numbers;
    const IDocumentViewerPage* whole = nullptr;
    const IDocumentViewerPage* largest = nullptr;
    const auto isNavigationTarget = [this](const auto& page) {
        return page->state() == PageRenderMode::Visible && _navigationTarget.contains(page->pageNumber());
    };
    const bool isAllShown = _scroller.canvasSize().height() * scale <= viewport.height();
    const bool isAtNavigationTarget = !_isChild && equalTo(viewport.minY(), _navigationTarget.top, 1)
        && (isAllShown || equalTo(scale, _navigationTarget.scale, scalePrecision))
        && std::ranges::any_of(_nearPages, isNavigationTarget);
    for (const auto& page : _nearPages) {
        if (page->state() != PageRenderMode::Visible)
            continue;
        numbers.push_back(page->pageNumber());
        if (isAtNavigationTarget && !isNavigationTarget(page))
            continue;
        const double area = page->visiblePage().area();
        const Rectangle2D all = page->cropBounds();
        const double line = std::max(all.width(), all.height()) / scale; // tolerance: area of a row of pixels
        if (!whole && area > all.area() - line)
            whole = page.get();
        if (!largest || area > largest->visiblePage().area() + line) // the first of several equal pages wins
            largest = page.get();
    }
    if (!_visiblePages.setEquals(numbers))
        _visiblePages = ReadOnlySet<int>(numbers);
    if (largest) // null if the view shows only a gap between pages, or the empty space next to a cover
        _currentPage = (whole ? whole : largest)->pageNumber();
    _viewport = viewport;
    _rendering.setView({_nearPages, viewport, scale, _currentPage, ringsAhead});
    viewportChanged(*this, viewport, scale);
}

DocumentViewerScrollBase::View DocumentViewerScrollBase::fitPage(
    int pageIndex, const Rectangle2D& viewport, PageFitMode mode) const
{
    const auto boundsOf = [this](const std::vector<int>& row) {
        Rectangle2D bounds;
        for (const int index : row)
            bounds = bounds.unite(_pages[index]->screenBounds());
        return bounds;
    };
    const auto row = findPageIndicesInRow(pageIndex);
    const Rectangle2D bounds = boundsOf(row);

    // Fits a page that stands alone, such as a cover, as if there were two columns. Otherwise, the scale would change
    // on the way to the next pages.
    const bool isAlone = hasColumns() && row.size() == 1 && _pages.size() > 1;
    const auto next = isAlone ? findPageIndicesInRow(pageIndex == 0 ? 1 : pageIndex - 1) : row;

    const double width = viewport.width() - _scroller.margin();
    const double toWidth = width / bounds.unite(boundsOf(next)).width();
    const double toHeight = viewport.height() / bounds.height();
    const auto scaleFor = [&] {
        switch (mode) {
        case PageFitMode::FitPage:
        case PageFitMode::FitAll:
            return std::min(toWidth, toHeight);
        case PageFitMode::FitWidth:
            return toWidth;
        case PageFitMode::FitHeight:
            return toHeight;
        case PageFitMode::Zoom:
            return _scale;
        }
        throw ArgumentOutOfRangeError(QStringLiteral("mode"), QStringLiteral("There is no such way to fit a page."));
    };
    constexpr double smallest = 0.001; // avoids a scale of 0 for extremely long pages
    const double scale = std::clamp(std::floor(scaleFor() * 100'000) / 100'000, smallest, scaleRange().max());
    const Rectangle2D fitted = bounds.scale(scale);
    const double room = width - fitted.width();
    // The menu covers the left margin of the view. A canvas that does not fit next to the menu extends under it. In
    // this case, the offset has to move the page out from under the menu.
    const double margin = _scroller.canvasSize().width() * scale > width ? _scroller.margin() : 0;
    return {{std::max(0.0, fitted.minX() - room / 2) - margin, fitted.minY()}, scale};
}

void DocumentViewerScrollBase::zoomTo(const Point2D& canvasPoint, double scale)
{
    Guard::isTrue(
        !std::isnan(canvasPoint.x), QStringLiteral("Point does not have a valid value for X."), "canvasPoint");
    Guard::isTrue(
        !std::isnan(canvasPoint.y), QStringLiteral("Point does not have a valid value for Y."), "canvasPoint");
    scale = scaleRange().fitIn(scale);
    const Point2D middle((_scroller.width() + _scroller.margin()) / 2, _scroller.height() / 2);
    changeView(canvasPoint * scale - middle, scale, true);
}

void DocumentViewerScrollBase::zoomToRegion(
    const IDocumentViewerPage& page, const Rectangle2D& region, double padding, bool highlight)
{
    constexpr double sameScale = 0.1;
    const Rectangle2D target = region.pad(1).transform(page.layoutMatrix()).bounds();
    const auto room = [&](double length) { return std::max(length - 2 * padding, length / 2); };
    const double scale = scaleRange().fitIn(
        std::min(room(_viewport.width()) / target.width(), room(_viewport.height()) / target.height()));
    if (equalTo(scale, _scale, sameScale)) {
        const auto isPage = [&](const auto& other) { return other.get() == &page; };
        goTo(static_cast<int>(std::ranges::find_if(_pages, isPage) - _pages.begin()) + 1, _fitMode, true);
        return;
    }
    if (highlight) {
        auto* mark = new ViewerHighlight(target, ColorComponents(0x60, 0x8B, 0x8B, 0x32));
        mark->setParent(&_scroller);
        _scroller.canvas().place(*mark, {});
        auto* fade = new QPropertyAnimation(mark, "opacity", mark);
        fade->setEndValue(0);
        fade->setDuration(500);
        fade->setEasingCurve(QEasingCurve::OutExpo);
        QObject::connect(fade, &QAbstractAnimation::finished, mark, &QObject::deleteLater);
        QTimer::singleShot(750ms, fade, [fade] { fade->start(); });
    }
    zoomTo(target.center(), scale);
}

void DocumentViewerScrollBase::processDoubleTap(const PointerSample& tap)
{
    if (tap.type != PointerType::Touch || !_scroller.isLoaded())
        return;
    const Point2D point = tap.relativeTo(_scroller).point;
    const Point2D canvasPoint = canvasFromDocView(point);
    if (const auto page = getPageFromCanvasPoint(canvasPoint, true))
        zoomToLine(page, canvasPoint).forget();
    else
        zoomInto(canvasPoint);
}

// Zooms to the line of text at this point. Reads the text on the thread pool, because that may take a while.
Task<> DocumentViewerScrollBase::zoomToLine(std::shared_ptr<IDocumentViewerPage> page, Point2D canvasPoint)
{
    const auto lifetime = _lifetime.get_token();
    const Point2D pagePoint = canvasPoint.transform(page->layoutMatrix().inverse());
    co_await toPool();
    const auto text = page->page()->extractText();
    const auto line = text ? text->findElementAt(pagePoint, TextElementType::Line, 0.5) : nullptr;
    co_await toUi();
    throwIfCancellationRequested(lifetime);
    if (!line)
        co_return zoomInto(canvasPoint);
    const double scaleBefore = _scale;
    zoomToRegion(*page, line->bounds(), 125, true);
    rememberDoubleTapZoom(scaleBefore);
}

// Zooms in around a point or, if the view has not changed since the last double tap, out again.
void DocumentViewerScrollBase::zoomInto(const Point2D& canvasPoint)
{
    constexpr double factor = 5;
    const auto last = std::exchange(_doubleTapZoom, {});
    if (last && last->first.equals(_currentView, 1))
        return zoomTo(canvasPoint, last->second);
    const double scaleBefore = _scale;
    zoomTo(canvasPoint, _scale * factor);
    rememberDoubleTapZoom(scaleBefore);
}

void DocumentViewerScrollBase::rememberDoubleTapZoom(double scaleBefore)
{
    if (_scale > scaleBefore)
        _doubleTapZoom = {_currentView, scaleBefore};
}

Point2D DocumentViewerScrollBase::canvasFromDocView(const Point2D& docViewPoint) const
{
    const double zoom = _scroller.zoom();
    return (docViewPoint + _scroller.view().start() - _scroller.padding(zoom)) / zoom;
}

Point2D DocumentViewerScrollBase::transformDocViewPointToPagePoint(const Point2D& docViewPoint, int pageNumber) const
{
    return canvasFromDocView(docViewPoint).transform(pageOf(pageNumber)->layoutMatrix().inverse());
}

Point2D DocumentViewerScrollBase::transformPagePointToDocViewPoint(const Point2D& pagePoint, int pageNumber) const
{
    const double zoom = _scroller.zoom();
    return pagePoint.transform(pageOf(pageNumber)->layoutMatrix()) * zoom + _scroller.padding(zoom)
        - _scroller.view().start();
}

int DocumentViewerScrollBase::indexOf(int position) const
{
    return std::clamp(position, 1, static_cast<int>(_pages.size())) - 1;
}

const std::shared_ptr<IDocumentViewerPage>& DocumentViewerScrollBase::pageOf(int pageNumber) const
{
    const auto hasNumber = [&](const auto& page) { return page->pageNumber() == pageNumber; };
    const auto index = static_cast<std::size_t>(pageNumber) - 1;
    if (index < _pages.size() && hasNumber(_pages[index]))
        return _pages[index];
    const auto page = std::ranges::find_if(_pages, hasNumber); // a child layout can start with any page number
    Guard::isInRange(page != _pages.end(), "pageNumber", QStringLiteral("There is no page %1 here.").arg(pageNumber));
    return *page;
}

std::shared_ptr<IDocumentViewerPage> DocumentViewerScrollBase::getPageFromCanvasPoint(
    const Point2D& canvasPoint, bool isVisiblePagesOnly) const
{
    const bool isUpright = (rotation % Angle::tao) == Angle();
    for (const auto& page : isVisiblePagesOnly ? _nearPages : _pages) {
        if (isVisiblePagesOnly && page->state() != PageRenderMode::Visible)
            continue;
        if (isUpright ? page->screenBounds().contains(canvasPoint) : page->pagePolygon().contains(canvasPoint))
            return page;
    }
    return nullptr;
}

std::shared_ptr<IDocumentViewerPage> DocumentViewerScrollBase::getPageFromDocViewPoint(
    const Point2D& docViewPoint) const
{
    return getPageFromCanvasPoint(canvasFromDocView(docViewPoint), true);
}
