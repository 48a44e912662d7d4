#include <viewer/pages/DocumentViewerPage.h>

#include <document/DataAnnotationBase.h>
#include <document/DocumentExtensions.h>
#include <document/IPdfAnnotation.h>
#include <drawing/Conversions.h>
#include <framework/Delay.h>
#include <framework/Guard.h>
#include <viewer/pages/DocumentViewerGridLayer.h>
#include <viewer/pages/PageItem.h>
#include <viewer/surface/ViewerScroller.h>

using namespace std::chrono_literals;

namespace {

// Returns the distance from the view up to which tiles are drawn and kept, in device-independent pixels. The tiles
// within this distance fit into the memory budget, even if there are pages on all sides of the view.
double maxTileDistance(const Rectangle2D& viewport, double resolution)
{
    constexpr double budgetInPixels = 128.0 * 1024 * 1024 / 4;
    const double budget = budgetInPixels / (resolution * resolution);
    const double sides = viewport.width() + viewport.height();
    const double room = sides * sides + 4 * (budget - viewport.area());
    return std::max(0.0, std::sqrt(std::max(0.0, room)) - sides) / 4;
}

QRect pixelsOf(const PixelGrid& grid, const Rectangle2D& page)
{
    const auto count = [&](double length) {
        return static_cast<int>(std::clamp(std::round(length * grid.scale), 1.0, PixelGrid::farthest));
    };
    return {0, 0, count(page.maxX() - grid.origin.x), count(page.maxY() - grid.origin.y)};
}

// Creates the low-resolution image of a page from its tiles, which must all be drawn.
Task<> shrink(
    std::vector<std::shared_ptr<DocumentViewerPageSegment>> tiles, std::shared_ptr<DocumentViewerPageSegment> target)
{
    std::vector<std::pair<QRect, PreparedImage>> parts;
    quint64 oldest = ShownLayer::never;
    for (const auto& tile : tiles) {
        parts.emplace_back(target->grid().pixels(tile->bounds()), tile->baseImage());
        oldest = std::min(oldest, tile->revision());
    }
    QImage image(target->pixels().size(), QImage::Format_RGB32);
    co_await toPool();
    {
        QPainter painter(&image);
        for (const auto& [place, part] : parts)
            painter.drawImage(
                place.topLeft(), part.original().scaled(place.size(), Qt::IgnoreAspectRatio, Qt::SmoothTransformation));
    }
    co_await toUi();
    if (!target->hasImage()) { // otherwise the page has changed, and was drawn again
        target->setBaseImage(std::move(image), oldest);
        target->loaded(*target);
    }
}

} // namespace

DocumentViewerPage::DocumentViewerPage(
    std::shared_ptr<DocumentCache> cache, std::shared_ptr<IPdfPage> page, double resolution)
    : _cache(std::move(cache)), _page(std::move(page)), _pageNumber(static_cast<int>(_page->pageNumber())),
      _resolution(resolution)
{
}

DocumentViewerPage::~DocumentViewerPage()
{
    _pause.request_stop();
    disposeBitmaps(true);
}

// Position on the canvas and in the view

QQuickItem* DocumentViewerPage::container() const
{
    return _container.get();
}

Polygon2D DocumentViewerPage::pagePolygon() const
{
    return cropBounds().transform(layoutMatrix());
}

void DocumentViewerPage::updatePosition(double offsetX, double offsetY, Angle rotation)
{
    _placement = {*_page, {offsetX, offsetY}, rotation};
}

Rectangle2D DocumentViewerPage::toPage(const Rectangle2D& scaled) const
{
    return scaled.transform(Matrix2D::createScale(1 / _scale) * layoutMatrix().inverse()).bounds();
}

void DocumentViewerPage::updateView(
    const Rectangle2D& viewport, const Rectangle2D& fieldRange, const Rectangle2D& virtualRange, double scale)
{
    _scale = scale;
    _view = toPage(viewport);
    _maxTileDistance = maxTileDistance(viewport, _resolution);
    const Rectangle2D scaled = screenBounds().scale(scale);
    const Rectangle2D visible = viewport.intersect(scaled);
    _visiblePage = {};
    if (visible.width() > 1 && visible.height() > 1) {
        _visiblePage = toPage(visible);
        _state = PageRenderMode::Visible;
    } else if (fieldRange.intersect(scaled).hasDimensions())
        _state = PageRenderMode::InRange;
    else if (virtualRange.intersect(scaled).hasDimensions())
        _state = PageRenderMode::Virtualized;
    else
        _state = PageRenderMode::OutOfRange;

    for (const Segment& segment : _segments)
        segment->setDistance(distance(segment->bounds()));
    const double farthest = _maxTileDistance * 1.25; // avoids redrawing tiles at the edge with each small scroll step
    const bool isZoomed = !isGridCurrent(); // pending tiles of the old scale are no longer needed
    dispose([&](const Segment& segment) {
        return (isZoomed && !segment->hasImage()) || distance(segment->bounds()) > farthest;
    });
    loadContentIfVisible();
}

void DocumentViewerPage::updateContainer(ViewerCanvas& canvas)
{
    const bool isOnNewCanvas = _canvas != &canvas;
    _canvas = &canvas;
    const bool isNeeded = _state >= PageRenderMode::InRange || _suspension.has_value();
    if (!isNeeded) {
        _container.reset();
        showOverlay();
        return;
    }
    if (!_container) {
        _container = std::make_unique<PageItem>(_segments, _layers);
        std::erase(_elements, nullptr);
        for (const auto& element : _elements)
            element->setParentItem(_container.get());
        showOverlay();
    }
    updateStyle();
    canvas.place(*_container, layoutMatrix());
    if (isOnNewCanvas && _suspension) { // the scroller was replaced during a stroke
        _suspension.reset();
        updateSuspension();
    }
    updateOverlays();
}

void DocumentViewerPage::updateStyle()
{
    const DisplayStyle style = displayStyle();
    for (const Segment& segment : _segments)
        segment->setStyle(style);
    if (_container)
        _container->setStyle({style, _grid, _pixels.isEmpty() ? cropBounds() : _grid.region(_pixels)});
}

DisplayStyle DocumentViewerPage::displayStyle() const
{
    const Matrix2D& place = layoutMatrix();
    DisplayStyle style;
    if (place.m11 * place.m12 == 0)
        style.orientation = {
            std::round(place.m11), std::round(place.m12), std::round(place.m21), std::round(place.m22), 0, 0};
    style.isInverted = _invertColor;
    return style;
}

// Rendering the page in tiles

// Aligns the tiles with the device pixels: the origin of the grid is the pixel corner nearest to the page's corner.
void DocumentViewerPage::updateGrid()
{
    constexpr double precision = 0.1; // pixels
    const double scale = _scale * _resolution;
    const Matrix2D toScreen = layoutMatrix() * Matrix2D::createScale(scale);
    const Point2D corner = cropBounds().bottomLeft().transform(toScreen);
    const Point2D nearest(std::round(corner.x), std::round(corner.y));
    const PixelGrid grid{nearest.transform(toScreen.inverse()), scale};
    const QRect pixels = pixelsOf(grid, cropBounds());
    const bool isSame = isGridCurrent() && (grid.origin - _grid.origin).length() * scale < precision;
    if (isSame && pixels == _pixels)
        return;
    if (isSame) // the page was parsed, and its size differs from the estimate
        disposeBitmaps(true);
    _grid = grid;
    _pixels = pixels;
    updateStyle();
}

// Returns the tiles in a region, from the top of an upright page to its bottom. Tiles have the area of 512 x 512
// pixels, but are wide and low, because a line of text that is split between two tiles is drawn twice.
std::vector<QRect> DocumentViewerPage::tiles(const Rectangle2D& region) const
{
    const auto divide = [](int length, double size) {
        return static_cast<int>(std::ceil(length / std::max(1.0, std::round(length / size))));
    };
    const QSize size(divide(_pixels.width(), 1024), divide(_pixels.height(), 256));
    const QRect wanted = region.hasDimensions() ? _grid.pixels(region) & _pixels : QRect();
    std::vector<QRect> tiles;
    if (wanted.isEmpty())
        return tiles;
    for (int row = wanted.bottom() / size.height(); row >= wanted.top() / size.height(); --row)
        for (int column = wanted.left() / size.width(); column <= wanted.right() / size.width(); ++column)
            tiles.push_back(QRect(QPoint(column * size.width(), row * size.height()), size) & _pixels);
    return tiles;
}

DocumentViewerPage::Segment DocumentViewerPage::segmentAt(const QRect& tile)
{
    const auto found = std::ranges::find_if(
        _segments, [&](const Segment& segment) { return isCurrent(segment) && segment->pixels() == tile; });
    if (found != _segments.end())
        return *found;
    return _segments.emplace_back(createSegment(_grid, tile));
}

DocumentViewerPage::Segment DocumentViewerPage::createSegment(const PixelGrid& grid, const QRect& pixels)
{
    subscribeToPage();
    DocumentCache::Tile tile;
    tile.page = _page;
    tile.includeAnnotations = _includeAnnotations;
    tile.highlightForms = _highlightForms;
    tile.style = displayStyle();
    auto segment = std::make_shared<DocumentViewerPageSegment>(_cache, tile, grid, pixels);
    segment->setDistance(distance(segment->bounds()));
    segment->loaded = [weak = weak_from_this()](const DocumentViewerPageSegment& loaded) {
        if (const auto page = weak.lock())
            page->onLoaded(loaded);
    };
    return segment;
}

double DocumentViewerPage::distance(const Rectangle2D& region) const
{
    const double x = std::max({_view.minX() - region.maxX(), region.minX() - _view.maxX(), 0.0});
    const double y = std::max({_view.minY() - region.maxY(), region.minY() - _view.maxY(), 0.0});
    return std::max(x, y) * _scale;
}

Task<> DocumentViewerPage::render(Rectangle2D region, bool isVisible)
{
    if (!_container)
        return completedTask();
    updateGrid();
    std::vector<Task<>> loads;
    for (const QRect& tile : tiles(toPage(region)))
        if (isVisible || distance(_grid.region(tile)) <= _maxTileDistance)
            loads.push_back(segmentAt(tile)->load());
    return all(std::move(loads));
}

Task<> DocumentViewerPage::drawn(const Rectangle2D& region) const
{
    std::vector<Task<>> loads;
    for (const Segment& segment : _segments)
        if (isCurrent(segment) && segment->bounds().intersectsWith(region))
            loads.push_back(segment->load());
    return all(std::move(loads));
}

// Removes tiles of other scales that the new tile covers.
void DocumentViewerPage::onLoaded(const DocumentViewerPageSegment& loaded)
{
    constexpr double tolerance = 0.1;
    const bool isTile = &loaded != _background.get();
    dispose([&](const Segment& segment) {
        return isTile && !isCurrent(segment) && loaded.bounds().contains(segment->bounds(), tolerance);
    });
    refreshScreen();
    loadContentIfVisible();
}

void DocumentViewerPage::disposeObsoleteSegments(double scale)
{
    dispose(
        [&](const Segment& segment) { return !isCurrent(segment) || !segment->grid().hasScale(scale * _resolution); });
}

void DocumentViewerPage::disposeBitmaps(bool includeBackground)
{
    if (_state == PageRenderMode::OutOfRange)
        _content.reset();
    dispose([](const Segment&) { return true; });
    if (const auto background = includeBackground ? std::exchange(_background, nullptr) : nullptr) {
        background->dispose();
        std::erase(_segments, background);
        refreshScreen();
    }
}

// Removes all matching tiles, but never the low-resolution image of the page.
template <class F> void DocumentViewerPage::dispose(F isObsolete)
{
    std::vector<Segment> obsolete;
    std::erase_if(_segments, [&](const Segment& segment) {
        if (segment == _background || !isObsolete(segment))
            return false;
        obsolete.push_back(segment);
        return true;
    });
    // Disposed only after the removal from `_segments`, because canceling a request may start another one.
    for (const Segment& segment : obsolete)
        segment->dispose();
    if (!obsolete.empty())
        refreshScreen();
}

void DocumentViewerPage::refreshScreen()
{
    removeRenderedLayers();
    if (_container)
        _container->refresh();
}

Task<> DocumentViewerPage::renderBackground()
{
    if (_background)
        return completedTask();
    constexpr double maxPixels = 1 << 20; // limits the memory for very large pages
    const double scale = std::min(_scaleRange.min(), std::sqrt(maxPixels / cropBounds().area()));
    const PixelGrid grid{cropBounds().bottomLeft(), scale};
    _background = createSegment(grid, pixelsOf(grid, cropBounds()));
    _segments.insert(_segments.begin(), _background);
    const auto tiles = drawnTiles();
    return tiles.empty() ? _background->load() : shrink(std::move(tiles), _background);
}

// Returns all tiles of the page at the current scale, or none if any is missing.
std::vector<DocumentViewerPage::Segment> DocumentViewerPage::drawnTiles() const
{
    const auto area = [](const QRect& pixels) { return qint64(pixels.width()) * pixels.height(); };
    std::vector<Segment> drawn;
    std::ranges::copy_if(_segments, std::back_inserter(drawn),
        [this](const Segment& segment) { return isCurrent(segment) && segment->isDrawn(); });
    qint64 missing = area(_pixels);
    for (const Segment& segment : drawn)
        missing -= area(segment->pixels());
    return missing == 0 ? drawn : std::vector<Segment>();
}

// Rendering options

void DocumentViewerPage::setIncludeAnnotations(bool include)
{
    if (include != std::exchange(_includeAnnotations, include))
        reloadAll();
}

void DocumentViewerPage::setHighlightForms(bool highlight)
{
    if (highlight != std::exchange(_highlightForms, highlight))
        reloadAll();
}

void DocumentViewerPage::reloadAll()
{
    for (const Segment& segment : std::vector(_segments)) // a copy, because reloading may remove tiles
        segment->reload(_includeAnnotations, _highlightForms);
}

void DocumentViewerPage::setInvertColor(bool invert)
{
    _invertColor = invert;
    updateStyle();
}

void DocumentViewerPage::setOverlayMode(PageOverlayMode mode)
{
    if (mode != std::exchange(_overlayMode, mode))
        showOverlay();
}

void DocumentViewerPage::showOverlay()
{
    if (const auto old = std::exchange(_gridLayer, nullptr))
        detach(*old);
    // The lines follow the reading direction of a rotated page, and have the same spacing as on paper.
    const Matrix2D toDisplay =
        Matrix2D::createRotation(Angle(_page->rotation())) * Matrix2D::createScale(_page->resolution());
    const auto graphic = _container ? createGraphic(_overlayMode, cropBounds().transform(toDisplay).bounds()) : nullptr;
    if (!graphic)
        return;
    _gridLayer = std::make_shared<DocumentViewerGridLayer>(*graphic, toDisplay.inverse());
    attach(_gridLayer, false);
}

// Layers over the tiles

std::shared_ptr<DocumentViewerBitmapLayer> DocumentViewerPage::activateSurface(float opacity, bool isHighlightMode)
{
    ensureDrawReady("ActivateSurface");
    auto layer = std::make_shared<DocumentViewerBitmapLayer>(_grid, cropBounds(), opacity, isHighlightMode);
    attach(layer);
    return layer;
}

std::shared_ptr<DocumentViewerVectorLayer> DocumentViewerPage::activatePath()
{
    ensureDrawReady("ActivatePath");
    auto layer = std::make_shared<DocumentViewerVectorLayer>();
    attach(layer);
    return layer;
}

void DocumentViewerPage::ensureDrawReady(const char* operation)
{
    Guard::isValid(isDrawReady(),
        QStringLiteral("Page is not ready for drawing. You must check %1.%2 before calling %3")
            .arg("DocumentViewerPage", "IsDrawReady", operation));
    updateGrid();
}

void DocumentViewerPage::attach(std::shared_ptr<IDocumentViewerLayer> layer, bool isActive)
{
    subscribeToPage(); // changes of the page determine when the layer is no longer needed
    ShownLayer shown;
    shown.layer = std::move(layer);
    shown.isActive = isActive;
    IDocumentViewerLayer& events = *shown.layer;
    shown.events.push_back(events.invalidated.subscribe(
        [this](const IDocumentViewerLayer& changed, const Rectangle2D& region) { invalidate(changed, region); }));
    shown.events.push_back(events.committed.subscribe(
        [this](const IDocumentViewerLayer& drawn, const QString& annotationId) { commit(drawn, annotationId); }));
    shown.events.push_back(events.cleared.subscribe([this](const IDocumentViewerLayer& layer) { detach(layer); }));
    shown.events.push_back(events.boundsChanged.subscribe(
        [this](const IDocumentViewerLayer& moved, const Rectangle2D& old, const Rectangle2D& now) {
            if (!now.contains(old))
                invalidate(moved, old);
        }));
    _layers.push_back(std::move(shown));
    updateSuspension();
    invalidate(events, events.bounds());
}

std::shared_ptr<IDocumentViewerLayer> DocumentViewerPage::preview(const DataAnnotationBase& record)
{
    auto layer = std::make_shared<DocumentViewerVectorLayer>();
    attach(layer, false);
    layer->show(record);
    layer->commit(record.id());
    return layer;
}

void DocumentViewerPage::detach(const IDocumentViewerLayer& layer)
{
    const auto found = findLayer(layer);
    if (found == _layers.end())
        return;
    const ShownLayer removed = std::move(*found); // keeps the layer alive, because its bounds are needed below
    _layers.erase(found);
    updateSuspension();
    for (const Segment& segment : _segments)
        segment->invalidate(removed.layer->bounds());
    refreshScreen();
}

void DocumentViewerPage::release(const IDocumentViewerLayer& layer)
{
    if (const auto found = findLayer(layer); found != _layers.end())
        found->isActive = false;
    updateSuspension();
}

std::vector<ShownLayer>::iterator DocumentViewerPage::findLayerOf(const IPdfElement& annotation)
{
    const auto* const added = dynamic_cast<const IPdfAnnotation*>(&annotation);
    // Annotations created by other software may lack an ID. They must not match layers without an annotation, whose ID
    // is also empty.
    return added && !added->id().isEmpty() ? std::ranges::find(_layers, added->id(), &ShownLayer::annotationId)
                                           : _layers.end();
}

std::vector<ShownLayer>::iterator DocumentViewerPage::findLayer(const IDocumentViewerLayer& layer)
{
    return std::ranges::find_if(_layers, [&](const ShownLayer& shown) { return shown.layer.get() == &layer; });
}

void DocumentViewerPage::updateSuspension()
{
    const bool isNeeded = std::ranges::any_of(_layers, &ShownLayer::isActive);
    if (isNeeded == _suspension.has_value())
        return;
    _suspension.reset();
    if (isNeeded) {
        auto* const scroller = _container ? ViewerScroller::enclosing(*_container) : nullptr;
        _suspension = scroller ? scroller->suspend() : ScopedRelease();
    }
}

void DocumentViewerPage::invalidate(const IDocumentViewerLayer& layer, const Rectangle2D& region)
{
    const auto found = findLayer(layer);
    const Rectangle2D changed = region.isEmpty() ? layer.bounds() : region;
    if (found->isActive)
        preparePlaceholders(changed);
    for (const Segment& segment : _segments)
        segment->invalidate(changed);
    if (_container)
        _container->refresh();
}

// Prepares missing tiles where the user is drawing, so that the ink is sharp at once. Until they are rendered, they
// show a scaled copy of the existing images.
void DocumentViewerPage::preparePlaceholders(const Rectangle2D& region)
{
    for (const QRect& tile : tiles(region.intersect(_view))) {
        const Segment segment = segmentAt(tile);
        if (segment->hasImage())
            continue;
        segment->fillFrom(_segments);
        segment->load().forget();
    }
}

void DocumentViewerPage::commit(const IDocumentViewerLayer& layer, const QString& annotationId)
{
    const auto found = findLayer(layer);
    found->isActive = false;
    found->annotationId = annotationId;
    if (annotationId.isEmpty())
        found->renderedSince = _page->revision() + 1;
    updateSuspension();
    if (_container)
        _container->refresh();
}

void DocumentViewerPage::removeRenderedLayers()
{
    std::erase_if(_layers, [this](const ShownLayer& shown) {
        return shown.renderedSince != ShownLayer::never
            && std::ranges::none_of(_segments, [&](const Segment& segment) { return segment->needsLayer(shown); });
    });
}

// Loading the annotations, and following their changes

const std::shared_ptr<PageContent>& DocumentViewerPage::content()
{
    if (!_content)
        _content = PageContent::create(_page);
    return _content;
}

// Loads the annotations and the text as soon as the page is visible and has an image, in whatever order that happens.
void DocumentViewerPage::loadContentIfVisible()
{
    const auto hasImage = [](const Segment& segment) { return segment->hasImage(); };
    if (_state == PageRenderMode::Visible && !_content && !_isContentRequested
        && std::ranges::any_of(_segments, hasImage)) {
        _isContentRequested = true;
        readContentSoon(weak_from_this()).forget();
    }
}

// Loads the annotations and the text after a short pause, to skip pages that the user scrolls past.
Task<> DocumentViewerPage::readContentSoon(std::weak_ptr<DocumentViewerPage> weak)
{
    co_await delay(50ms);
    const auto page = weak.lock();
    if (!page)
        co_return;
    page->_isContentRequested = false;
    if (page->_state == PageRenderMode::Visible)
        page->content();
}

void DocumentViewerPage::subscribeToPage()
{
    if (_pageEvents)
        return;
    // The event is emitted on the thread that changes the page, while no other edit can run. So `revision` is the
    // revision that results from this change.
    _pageEvents = _page->annotationsChanged.subscribe(
        [weak = weak_from_this()](const std::shared_ptr<IPdfPage>& source, const ElementChangeArgs& change) {
            postToUi([weak, change, revision = source->revision()] {
                if (const auto page = weak.lock())
                    page->onAnnotationsChanged(change, revision);
            });
        });
}

void DocumentViewerPage::onAnnotationsChanged(const ElementChangeArgs& change, quint64 revision)
{
    reloadSignatures(change.region());
    switch (change.action()) {
    case PageElementAction::Add:
        return onAdded(change, revision);
    case PageElementAction::Remove:
        onRemoved(change);
        return reload(change.region());
    case PageElementAction::Update:
        return reload(change.region().isEmpty() ? cropBounds() : change.region());
    case PageElementAction::Flatten: // no visible change, if annotations were shown before
        if (!_includeAnnotations || _highlightForms)
            reload(cropBounds());
        return;
    }
    throw ArgumentOutOfRangeError(QStringLiteral("change"), QStringLiteral("Unknown kind of change."));
}

void DocumentViewerPage::onAdded(const ElementChangeArgs& change, quint64 revision)
{
    bool isShown = true;
    Rectangle2D region = change.region();
    for (const auto& element : change.elements()) {
        const auto shown = findLayerOf(*element);
        if (shown == _layers.end()) {
            isShown = false;
            continue;
        }
        shown->renderedSince = revision;
        region = region.unite(shown->layer->bounds()); // the layer may be larger than the annotation
    }
    constexpr std::size_t maxLayers = 100;
    if (isShown && _layers.size() < maxLayers)
        reloadAfterPause(region).forget();
    else
        reload(region);
}

void DocumentViewerPage::onRemoved(const ElementChangeArgs& change)
{
    for (const auto& element : change.elements())
        if (const auto layer = findLayerOf(*element); layer != _layers.end())
            detach(*layer->layer);
}

// Redraws the signature fields in a region, because a marker is drawn in them only while they are empty.
void DocumentViewerPage::reloadSignatures(const Rectangle2D& region)
{
    if (!_content)
        return;
    for (const auto& widget : _content->fields())
        if (std::dynamic_pointer_cast<IPdfWidgetSignature>(widget) && widget->bounds().intersectsWith(region))
            reload(widget->bounds());
}

void DocumentViewerPage::reload(const Rectangle2D& region)
{
    for (const Segment& segment : std::vector(_segments)) // a copy, because reloading may remove tiles
        if ((isCurrent(segment) || segment == _background) && segment->bounds().intersectsWith(region))
            segment->reload();
}

// Redraws a region after a pause in writing. Until then, layers show the ink, and the processor is free for new
// strokes.
Task<> DocumentViewerPage::reloadAfterPause(Rectangle2D region)
{
    constexpr auto pause = 1s;
    _pendingRegion = _pendingRegion.unite(region);
    _pause.request_stop();
    _pause = {};
    const auto token = _pause.get_token();
    co_await delay(pause, token);
    throwIfCancellationRequested(token);
    reload(std::exchange(_pendingRegion, {}));
}
