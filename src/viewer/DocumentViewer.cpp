#include <viewer/DocumentViewer.h>

#include <drawing/Conversions.h>
#include <framework/Delay.h>
#include <framework/Logger.h>
#include <viewer/layouts/DocumentViewerGridLayout.h>
#include <viewer/layouts/DocumentViewerSingleLayout.h>
#include <viewer/pages/DocumentViewerPage.h>
#include <viewer/surface/ViewerHighlight.h>

#include <QScopedValueRollback>
#include <unordered_map>

using namespace std::chrono_literals;

DocumentViewer::DocumentViewer(QQuickItem* parent) : QQuickItem(parent)
{
    setActiveFocusOnTab(true);
    PointerHub::listen(*this, *this);
    load(); // the parent may be in a window already
}

DocumentViewer::~DocumentViewer()
{
    runGuarded([this] { unload(); });
}

void DocumentViewer::componentComplete()
{
    QQuickItem::componentComplete();
    load();
}

void DocumentViewer::itemChange(ItemChange change, const ItemChangeData& data)
{
    QQuickItem::itemChange(change, data);
    if (change == ItemSceneChange) {
        unload();
        load();
    } else if (change == ItemDevicePixelRatioHasChanged && _isLoaded) {
        _dpiScaleFactor = data.realValue;
        showDocument();
    }
}

void DocumentViewer::geometryChange(const QRectF& now, const QRectF& old)
{
    QQuickItem::geometryChange(now, old);
    if (_layout)
        _layout->view().setSize(now.size().expandedTo({0, 0})); // a window may be lower than its tool bar
}

void DocumentViewer::load()
{
    if (_isLoaded || !isComponentComplete() || !window())
        return;
    _isLoaded = true;
    _dpiScaleFactor = window()->effectiveDevicePixelRatio();
    followDocument();
    addWheelItem();
}

void DocumentViewer::unload()
{
    if (!std::exchange(_isLoaded, false))
        return;
    removeWheelItem();
    leaveDocument();
}

// The document

QVariant DocumentViewer::documentToVariant() const
{
    return markup::toVariant(_document);
}

void DocumentViewer::setDocumentFromVariant(const QVariant& document)
{
    switchTo(markup::fromVariant<std::shared_ptr<ContextDoc>>(document));
}

void DocumentViewer::switchTo(std::shared_ptr<ContextDoc> document)
{
    if (document == _document)
        return;
    unload();
    setDocument(std::move(document));
    QMetaObject::invokeMethod(this, &DocumentViewer::load, Qt::QueuedConnection);
}

void DocumentViewer::setDocument(std::shared_ptr<ContextDoc> document)
{
    if (document == _document)
        return;
    leaveDocument();
    _document = std::move(document);
    _rotation = {};
    if (_isLoaded)
        followDocument();
    Q_EMIT documentChanged();
}

void DocumentViewer::followDocument()
{
    if (!_document)
        return;
    _documentEvents.push_back(_document->loadingState.changed.subscribe(
        [this](ContextDoc*, DocLoadingState, DocLoadingState state) { onLoadingStateChanged(state); }));
    _documentEvents.push_back(_document->docLayoutModified.subscribe([this] {
        if (_document->view() == this)
            updateDocument();
    }));
    onLoadingStateChanged(_document->loadingState.value());
}

void DocumentViewer::leaveDocument()
{
    _preparation.request_stop();
    _documentEvents.clear();
    _layoutEvents.reset();
    _layout.reset();
    _pages.clear();
    if (_document && _document->view() == this)
        _document->detachView(*this);
}

void DocumentViewer::onLoadingStateChanged(DocLoadingState state)
{
    if (state != DocLoadingState::Ready && state != DocLoadingState::Opened)
        return;
    if (_document->view() != this || state == DocLoadingState::Ready)
        _document->attachView(*this); // a ready document is opened by this, and comes here again
    if (state == DocLoadingState::Opened)
        showDocument();
}

void DocumentViewer::showDocument()
{
    _layoutEvents.reset();
    _layout.reset();
    _pages.clear();
    _cache = std::make_shared<DocumentCache>(_rasterizer);
    createPages();
    createLayout();
}

// Pages came, went, turned or moved, maybe while somebody reads or writes: his page stays where it is.
void DocumentViewer::updateDocument()
{
    const auto read = getPage(_currentPage);
    if (!_layout || !read || _document->pageCount.value() == 0)
        return showDocument();
    const double scale = _layout->scale();
    const Point2D place = _layout->viewport().bottomLeft();
    const Point2D corner = (place / scale).transform(read->layoutMatrix().inverse());
    createPages();
    _layout->apply({_pages.begin(), _pages.end()}, _fitMode);
    if (getPage(read->pageNumber()) != read)
        return; // it has gone: what followed it is in its place
    const Point2D newPlace = corner.transform(read->layoutMatrix()) * scale;
    if (newPlace.equalTo(place, 0.5) && _layout->scale() == scale)
        return; // also while it moves
    _layout->goTo(read->pageNumber(), scale, corner, false);
    _layout->stop();
}

// Those that look as before are kept, with all that is drawn on them.
void DocumentViewer::createPages()
{
    if (!_document) {
        Logger::write(SeverityLevel::Warning, QStringLiteral("Document is null"));
        return;
    }
    std::unordered_map<const IPdfPage*, std::shared_ptr<DocumentViewerPage>> known;
    for (auto& page : std::exchange(_pages, {})) {
        const PagePlacement now(*page->page(), page->screenBounds().bottomLeft(), _layout->rotation);
        if (now.screenMatrix == page->screenMatrix() && now.screenBounds.equals(page->screenBounds(), 1e-6))
            known.emplace(page->page().get(), std::move(page));
    }
    auto pages = _document->getPages();
    if (!_layout && !pages.empty())
        prepare(pages[std::clamp(_currentPage, 1, static_cast<int>(pages.size())) - 1]);
    for (auto& page : pages) {
        const auto before = known.find(page.get());
        _pages.push_back(before == known.end() ? createPage(std::move(page)) : std::move(before->second));
        _pages.back()->setPageNumber(static_cast<int>(_pages.size()));
    }
}

// The engine reads the page that will be shown while all pages get their places.
void DocumentViewer::prepare(std::shared_ptr<IPdfPage> page)
{
    _preparation.request_stop();
    _preparation = {};
    _cache->prepare(std::move(page), _preparation.get_token()).forget();
}

std::shared_ptr<DocumentViewerPage> DocumentViewer::createPage(std::shared_ptr<IPdfPage> page)
{
    auto viewerPage = std::make_shared<DocumentViewerPage>(_cache, std::move(page), _dpiScaleFactor);
    viewerPage->setScaleRange(_scaleRange);
    viewerPage->setIncludeAnnotations(_includeAnnotations);
    viewerPage->setHighlightForms(_highlightForms);
    viewerPage->setInvertColor(_isNightMode);
    viewerPage->setOverlayMode(_overlayMode);
    return viewerPage;
}

std::unique_ptr<IDocumentViewerLayout> DocumentViewer::createLayoutOf(DocLayoutMode mode) const
{
    const auto paged = [this](int pagesPerScreen, int skipCount) {
        auto layout = std::make_unique<DocumentViewerSingleLayout>(pagesPerScreen, spacing, true, skipCount);
        layout->setAnimatesTurns(_animatePageTransitions);
        return layout;
    };
    switch (mode) {
    case DocLayoutMode::Single:
        return paged(1, 0);
    case DocLayoutMode::SingleContinuous:
        return std::make_unique<DocumentViewerStackLayout>(spacing, false, false, false);
    case DocLayoutMode::Double:
        return paged(2, 0);
    case DocLayoutMode::DoubleContinuous:
        return std::make_unique<DocumentViewerGridLayout>(2, spacing, false, 0, false);
    case DocLayoutMode::Cover:
        return paged(2, 1);
    case DocLayoutMode::CoverContinuous:
        return std::make_unique<DocumentViewerGridLayout>(2, spacing, false, 1, false);
    }
    throw ArgumentOutOfRangeError(QStringLiteral("mode"), QStringLiteral("There is no such layout."));
}

void DocumentViewer::createLayout()
{
    if (_pages.empty()) {
        Logger::write(SeverityLevel::Warning, QStringLiteral("DocumentViewer is creating a new layout with no pages."));
        return;
    }
    auto layout = createLayoutOf(_docLayoutMode);
    layout->rotation = _rotation;
    layout->setScaleRange(layoutScaleRange());
    layout->intermediateThreshold = _intermediateThreshold;
    layout->disposalThreshold = _disposalThreshold;
    _layoutEvents = layout->viewportChanged.subscribe(
        [this](auto&, const Rectangle2D& viewport, double scale) { takeViewport(viewport, scale); });

    const int page = std::clamp(_currentPage, 1, static_cast<int>(_pages.size()));
    layout->apply({_pages.begin(), _pages.end()}, _fitMode);
    const bool isFresh = equalTo(_displayScale, 1, 1e-6) && _scrollOffset.isOrigin();
    if (isFresh)
        layout->goTo(page, _fitMode, false);
    else {
        layout->goTo(page, layoutScale(), Point2D(), false);
        layout->goTo(_scrollOffset / _dpiScaleFactor, false);
    }
    _layout = std::move(layout);
    _layout->view().setParentItem(this);
    _layout->view().setSize(size().expandedTo({0, 0}));
}

Range<double> DocumentViewer::layoutScaleRange() const
{
    constexpr double smallest = 0.1;
    return {std::max(_scaleRange.min() / _dpiScaleFactor, smallest), _scaleRange.max() / _dpiScaleFactor};
}

// What the layout did, and what it is to do

void DocumentViewer::takeViewport(const Rectangle2D& viewport, double scale)
{
    const QScopedValueRollback internal(_isInternalChange, true);
    if (!equalTo(scale * _dpiScaleFactor, _displayScale, 0.001))
        setDisplayScale(scale * _dpiScaleFactor);
    setScrollOffset(viewport.bottomLeft() * _dpiScaleFactor);
    setCurrentPage(_layout->currentPage());
    _visiblePages = _layout->visiblePages();
    if (_tool)
        _tool->processVisiblePages(*this, getVisiblePages());
}

void DocumentViewer::setDisplayScale(double scale)
{
    if (scale == _displayScale)
        return;
    _displayScale = scale;
    if (_tool)
        _tool->setScale(layoutScale());
    Q_EMIT displayScaleChanged(scale);
    if (!_isInternalChange && _layout)
        _layout->setScale(layoutScale());
}

void DocumentViewer::setScrollOffset(const Point2D& offset)
{
    if (offset == _scrollOffset)
        return;
    _scrollOffset = offset;
    if (!_isInternalChange && _layout) {
        const Point2D possible = limit(offset / _dpiScaleFactor);
        _scrollOffset = possible * _dpiScaleFactor;
        _layout->goTo(possible, false);
    }
    Q_EMIT scrollOffsetChanged();
}

// The nearest place that the layout can scroll to.
Point2D DocumentViewer::limit(const Point2D& offset) const
{
    const Point2D room = _layout->extent().topRight() - _layout->viewport().relativeCenter() * 2;
    return Point2D::clamp(offset, {}, Point2D::max(room, {}));
}

void DocumentViewer::setCurrentPage(int pageNumber)
{
    if (pageNumber == _currentPage)
        return;
    if (pageNumber != std::max(1, _currentPage)) // not known yet, it is the first
        _preparation.request_stop();
    _currentPage = pageNumber;
    if (!_isLoaded)
        return;
    if (_pages.empty()) {
        Logger::write(SeverityLevel::Warning,
            QStringLiteral("Trying to set DocumentViewer.CurrentPage when there are none. Likely an async logic bug."));
        return;
    }
    if (!_isInternalChange) {
        _currentPage = std::clamp(pageNumber, 1, static_cast<int>(_pages.size()));
        navigateTo(_currentPage, true);
    }
    Q_EMIT pageChanged(_currentPage);
}

void DocumentViewer::setScaleRange(const Range<double>& range)
{
    if (range == _scaleRange)
        return;
    _scaleRange = range;
    for (const auto& page : _pages)
        page->setScaleRange(range);
    if (_layout)
        _layout->setScaleRange(layoutScaleRange());
    Q_EMIT scaleRangeChanged();
}

void DocumentViewer::setDocLayoutMode(DocLayoutMode mode)
{
    if (mode == _docLayoutMode)
        return;
    _docLayoutMode = mode;
    if (!_pages.empty()) {
        const QScopedValueRollback internal(_isInternalChange, true);
        setDisplayScale(1);
        setScrollOffset({});
        _layoutEvents.reset();
        _layout.reset();
        createLayout();
    }
    Q_EMIT docLayoutModeChanged();
}

void DocumentViewer::setFitMode(PageFitMode mode)
{
    const bool isOther = mode != std::exchange(_fitMode, mode);
    if (_layout)
        _layout->setFitMode(mode); // the same mode, too: somebody may have zoomed since
    if (isOther)
        Q_EMIT fitModeChanged();
}

void DocumentViewer::setIntermediateThreshold(int pages)
{
    if (pages == _intermediateThreshold)
        return;
    _intermediateThreshold = pages;
    if (_layout)
        _layout->intermediateThreshold = pages;
    Q_EMIT intermediateThresholdChanged();
}

void DocumentViewer::setDisposalThreshold(int pages)
{
    if (pages == _disposalThreshold)
        return;
    _disposalThreshold = pages;
    if (_layout)
        _layout->disposalThreshold = pages;
    Q_EMIT disposalThresholdChanged();
}

void DocumentViewer::setTriggerZoomToFitMode(PageFitMode mode)
{
    _triggerZoomToFitMode = mode;
    if (_layout)
        _layout->goTo(_currentPage, mode, true);
    Q_EMIT triggerZoomToFitModeChanged();
}

void DocumentViewer::setTriggerPageNavigation(const PageDestination& destination)
{
    _triggerPageNavigation = destination;
    if (_layout && destination.pageNumber >= 1) {
        const auto& page = *_pages[std::min<std::size_t>(destination.pageNumber, _pages.size()) - 1];
        _layout->goTo(page.pageNumber(), destination.fitMode, true);
        if (destination.zoom || destination.zoomPoint) {
            const Point2D corner = page.screenBounds().bottomLeft().transform(page.layoutMatrix().inverse());
            _layout->goTo(page.pageNumber(), destination.zoom.value_or(_layout->scale()),
                destination.zoomPoint.value_or(corner), true);
        }
    }
    Q_EMIT triggerPageNavigationChanged();
}

void DocumentViewer::navigateTo(int pageNumber, bool useAnimations)
{
    if (_layout)
        _layout->goTo(pageNumber, _fitMode, useAnimations);
}

void DocumentViewer::pageUp()
{
    if (_layout)
        _layout->pageUp();
}

void DocumentViewer::pageDown()
{
    if (_layout)
        _layout->pageDown();
}

// How the pages are drawn

template <class F> void DocumentViewer::changeAppearance(F change)
{
    for (const auto& page : _pages)
        change(*page);
    if (_layout)
        _layout->update();
}

void DocumentViewer::setIsNightMode(bool isNightMode)
{
    if (isNightMode == _isNightMode)
        return;
    _isNightMode = isNightMode;
    changeAppearance([&](DocumentViewerPage& page) { page.setInvertColor(isNightMode); });
    Q_EMIT isNightModeChanged();
}

void DocumentViewer::setIncludeAnnotations(bool include)
{
    if (include == _includeAnnotations)
        return;
    _includeAnnotations = include;
    changeAppearance([&](DocumentViewerPage& page) { page.setIncludeAnnotations(include); });
    Q_EMIT includeAnnotationsChanged();
}

void DocumentViewer::setHighlightForms(bool highlight)
{
    if (highlight == _highlightForms)
        return;
    _highlightForms = highlight;
    changeAppearance([&](DocumentViewerPage& page) { page.setHighlightForms(highlight); });
    Q_EMIT highlightFormsChanged();
}

void DocumentViewer::setOverlayMode(PageOverlayMode mode)
{
    if (mode == _overlayMode)
        return;
    _overlayMode = mode;
    for (const auto& page : _pages) // a layer, which shows itself
        page->setOverlayMode(mode);
    Q_EMIT overlayModeChanged();
}

// Who acts on the document

void DocumentViewer::setTool(std::shared_ptr<IDocumentHandler> tool)
{
    if (tool == _tool)
        return;
    if (const auto old = std::exchange(_tool, std::move(tool)))
        old->cancel();
    if (_tool) {
        _tool->setScale(layoutScale());
        _tool->processVisiblePages(*this, getVisiblePages());
    }
    Q_EMIT toolChanged();
}

void DocumentViewer::setSelector(QObject* selector)
{
    if (selector == _selector)
        return;
    if (selector)
        Guard::ensureType<IDocumentHandler>(selector, QStringLiteral("A selector must be an IDocumentHandler."));
    _selector = selector;
    Q_EMIT selectorChanged();
}

void DocumentViewer::setSelectedAnnotations(ObservableCollectionBase* selection)
{
    if (selection == _selectedAnnotations)
        return;
    _selectedAnnotations = dynamic_cast<SelectedAnnotations*>(selection);
    Q_EMIT selectedAnnotationsChanged();
}

void DocumentViewer::setSelectedText(ObservableCollectionBase* selection)
{
    if (selection == _selectedText)
        return;
    _selectedText = dynamic_cast<SelectedText*>(selection);
    Q_EMIT selectedTextChanged();
}

void DocumentViewer::setUseTouchToAnnotate(bool use)
{
    if (use == std::exchange(_useTouchToAnnotate, use))
        return;
    Q_EMIT useTouchToAnnotateChanged();
}

void DocumentViewer::setAnimatePageTransitions(bool animate)
{
    if (animate == std::exchange(_animatePageTransitions, animate))
        return;
    if (auto* layout = dynamic_cast<DocumentViewerSingleLayout*>(_layout.get()))
        layout->setAnimatesTurns(animate);
    Q_EMIT animatePageTransitionsChanged();
}

void DocumentViewer::setDoubleTapAction(DoubleTapAction action)
{
    if (action == std::exchange(_doubleTapAction, action))
        return;
    Q_EMIT doubleTapActionChanged();
}

// The pages

std::shared_ptr<DocumentViewerPage> DocumentViewer::getPage(int pageNumber) const
{
    return pageNumber >= 1 && pageNumber <= static_cast<int>(_pages.size()) ? _pages[pageNumber - 1] : nullptr;
}

std::vector<std::shared_ptr<DocumentViewerPage>> DocumentViewer::getVisiblePages() const
{
    std::vector<std::shared_ptr<DocumentViewerPage>> pages;
    for (const int pageNumber : _visiblePages)
        if (auto page = getPage(pageNumber))
            pages.push_back(std::move(page));
    return pages;
}

std::shared_ptr<DocumentViewerPage> DocumentViewer::getPageFromCanvasPoint(const Point2D& canvasPoint) const
{
    return _layout ? std::dynamic_pointer_cast<DocumentViewerPage>(_layout->getPageFromCanvasPoint(canvasPoint, false))
                   : nullptr;
}

std::shared_ptr<DocumentViewerPage> DocumentViewer::getPageFromDocViewPoint(const Point2D& docViewPoint) const
{
    return _layout ? std::dynamic_pointer_cast<DocumentViewerPage>(_layout->getPageFromDocViewPoint(docViewPoint))
                   : nullptr;
}

Point2D DocumentViewer::transformDocViewPointToPagePoint(const Point2D& docViewPoint, int pageNumber) const
{
    return _layout->transformDocViewPointToPagePoint(docViewPoint, pageNumber);
}

Point2D DocumentViewer::transformPagePointToDocViewPoint(const Point2D& pagePoint, int pageNumber) const
{
    return _layout->transformPagePointToDocViewPoint(pagePoint, pageNumber);
}

Subscription DocumentViewer::createHighlight(quint32 pageNumber, const Rectangle2D& rectangle)
{
    const auto page = getPage(static_cast<int>(pageNumber));
    if (!page)
        return {};
    const auto highlight = std::make_shared<ViewerHighlight>(rectangle, ColorComponents(0, 0, 255, 77));
    page->attach(*highlight);
    return Subscription([highlight] { }); // the item lives as long as the handle
}

void DocumentViewer::setRasterizer(std::shared_ptr<IPdfRasterizer> rasterizer)
{
    _rasterizer = std::move(rasterizer);
    if (_layout)
        showDocument();
}

// The wheel device

void DocumentViewer::setRadialService(std::shared_ptr<IRadialService> service)
{
    removeWheelItem();
    _radialService = std::move(service);
    if (_isLoaded)
        addWheelItem();
}

void DocumentViewer::addWheelItem()
{
    constexpr int rotatePage = 5;
    if (!_radialService)
        return;
    _wheelItem = _radialService->addItem(rotatePage, QStringLiteral("Rotate Page"));
    _wheelEvents[0] = _wheelItem->rotated.subscribe(
        [this](Angle delta) { rotatePages(_rotation - delta / _wheelItem->resolution()); }); // a degree for each step
    _wheelEvents[1] = _wheelItem->actioned.subscribe([this](const Point2D&) { rotatePages({}); });
}

void DocumentViewer::removeWheelItem()
{
    _wheelEvents = {};
    if (const auto item = std::exchange(_wheelItem, nullptr))
        _radialService->removeItem(item);
}

// The view stays on the same place of the document.
void DocumentViewer::rotatePages(Angle rotation)
{
    _rotation = rotation;
    if (!_layout || !_layout->viewport().hasDimensions())
        return;
    const Rectangle2D before = _layout->extent();
    const Point2D place = _layout->viewport().bottomLeft();
    _layout->rotation = rotation;
    _layout->apply();
    const Rectangle2D after = _layout->extent();
    _layout->goTo({place.x / before.width() * after.width(), place.y / before.height() * after.height()}, false);
}

// Input

bool DocumentViewer::offer(Handling process, const DocumentInput& input)
{
    const auto tool = _tool; // may be replaced by what it does
    for (auto* handler : {tool.get(), dynamic_cast<IDocumentHandler*>(_selector.get())}) {
        try {
            if (handler && (handler->*process)(input))
                return true;
        } catch (...) {
            Logger::write(std::current_exception(), true); // the next one gets its chance
        }
    }
    return false;
}

bool DocumentViewer::pointerPressed(const PointerSample& press)
{
    forceActiveFocus(Qt::MouseFocusReason);
    if (_layout && _layout->stop() && press.type == PointerType::Touch)
        _catcher = press.pointerId;
    const bool isOpen = _document && _document->loadingState.value() == DocLoadingState::Opened;
    const bool isMeant = press.buttons & (Qt::LeftButton | Qt::RightButton); // a wheel is pressed by accident
    if (isOpen && isMeant && offer(&IDocumentHandler::processPointerPressed, {*this, press}))
        return true;
    if (!_layout || !_layout->navigation().pointerPressed(press))
        return false;
    _scrollingPointers.insert(press.pointerId);
    return true;
}

void DocumentViewer::pointerMoved(std::span<const PointerSample> samples)
{
    const PointerSample& latest = samples.back();
    if (_layout && _scrollingPointers.contains(latest.pointerId))
        _layout->navigation().pointerMoved(samples);
    else
        offer(&IDocumentHandler::processPointerMoved, {*this, latest});
}

void DocumentViewer::pointerReleased(const PointerSample& last)
{
    if (_scrollingPointers.erase(last.pointerId) > 0 && _layout)
        _layout->navigation().pointerReleased(last);
}

void DocumentViewer::pointerCanceled(const PointerSample& last)
{
    if (_scrollingPointers.erase(last.pointerId) > 0 && _layout)
        _layout->navigation().pointerCanceled(last);
}

bool DocumentViewer::pinched(const PinchStep& step)
{
    const bool isTouchpad = _scrollingPointers.empty();
    return _layout && (isTouchpad || _scrollingPointers.size() > 1) && _layout->navigation().pinched(step);
}

void DocumentViewer::pointerHovered(const PointerSample& sample)
{
    offer(&IDocumentHandler::processPointerMoved, {*this, sample});
}

bool DocumentViewer::tapped(const PointerSample& tap)
{
    if (tap.pointerId == _catcher)
        return true; // it meant the movement, not what lies under the finger
    return _layout && offer(&IDocumentHandler::processTap, DocumentInput::fromTap(*this, tap));
}

bool DocumentViewer::doubleTapped(const PointerSample& tap)
{
    const DocumentInput input = DocumentInput::fromTap(*this, tap);
    if (offer(&IDocumentHandler::processDoubleTap, input))
        return true;
    if (!input.page() || _doubleTapAction != DoubleTapAction::Zoom)
        return false;
    zoomByDoubleTap(tap).forget();
    return true;
}

Task<> DocumentViewer::zoomByDoubleTap(PointerSample tap)
{
    const QPointer self = this;
    co_await delay(125ms);
    if (self && _layout)
        _layout->processDoubleTap(tap);
}

bool DocumentViewer::wheelTurned(const QWheelEvent& event)
{
    return _layout && _layout->navigation().wheelTurned(event);
}

void DocumentViewer::keyPressEvent(QKeyEvent* event)
{
    runGuarded([&] { moveByKey(*event); });
}

void DocumentViewer::moveByKey(QKeyEvent& event)
{
    constexpr double line = 48;
    if (!_layout || _layout->isSuspended()) {
        event.ignore();
        return;
    }
    const Rectangle2D viewport = _layout->viewport();
    const Point2D place = viewport.bottomLeft();
    const auto scroll = [&](const Point2D& way, int screens) {
        const Point2D target = limit(place + way);
        if (!target.equalTo(place, 0.5))
            _layout->goTo(target, true);
        else if (!event.isAutoRepeat()) // a key that is held stops where the page ends
            _layout->turn(screens);
    };
    constexpr double far = 1e9;
    const int all = static_cast<int>(_pages.size());
    switch (event.key()) {
    case Qt::Key_PageUp:
        return pageUp();
    case Qt::Key_PageDown:
        return pageDown();
    case Qt::Key_Up:
        return scroll({0, -line}, -1);
    case Qt::Key_Down:
        return scroll({0, line}, 1);
    case Qt::Key_Left:
        return scroll({-line, 0}, -1);
    case Qt::Key_Right:
        return scroll({line, 0}, 1);
    case Qt::Key_Home:
        return scroll({0, -far}, -all);
    case Qt::Key_End:
        return scroll({0, far}, all);
    default:
        event.ignore();
    }
}
