#include <viewer/DocumentViewer.h>

#include <context/IAppContext.h>
#include <context/INotification.h>
#include <document/DocumentExtensions.h>
#include <drawing/Conversions.h>
#include <framework/Logger.h>
#include <viewer/forms/DocumentFormLayer.h>
#include <viewer/layouts/DocumentViewerGridLayout.h>
#include <viewer/layouts/DocumentViewerSingleLayout.h>
#include <viewer/pages/DocumentViewerPage.h>
#include <viewer/selection/DocumentViewerSelectionHelper.h>
#include <viewer/surface/ViewerHighlight.h>

#include <array>
#include <QScopedValueRollback>
#include <unordered_map>

namespace {

// Returns the scroll position that shows a range: unchanged if the range is already visible, otherwise with the range
// in the center. If the range is longer than the view, its start is shown.
double scrollToShow(double start, double end, double viewStart, double viewEnd)
{
    if (start >= viewStart && end <= viewEnd)
        return viewStart;
    return std::min(start, (start + end - (viewEnd - viewStart)) / 2);
}

} // namespace

DocumentViewer::DocumentViewer(QQuickItem* parent)
    : QQuickItem(parent), _forms(std::make_unique<DocumentFormLayer>(*this))
{
    setFlag(ItemHasContents); // otherwise Qt does not report ItemDevicePixelRatioHasChanged
    setActiveFocusOnTab(true);
    PointerHub::listen(*this, _input);
    _dialEvents = _dial.rotationChanged.subscribe([this] { runAfterStroke([this] { applyRotation(); }); });
    load(); // in case the parent is already in a window
}

DocumentViewer::~DocumentViewer()
{
    runGuarded([this] { unload(); });
    // Destroyed here, because their destructors may use other members of the viewer.
    _selection.reset();
    _tool.reset();
}

void DocumentViewer::componentComplete()
{
    QQuickItem::componentComplete();
    // Queued, because the window sets the margin only after it has created the viewer. Otherwise, a restored scroll
    // position would be limited to an area without the margin.
    QMetaObject::invokeMethod(this, &DocumentViewer::load, Qt::QueuedConnection);
}

void DocumentViewer::itemChange(ItemChange change, const ItemChangeData& data)
{
    QQuickItem::itemChange(change, data);
    if (change == ItemSceneChange) {
        unload();
        load();
    } else if (change == ItemDevicePixelRatioHasChanged && _isLoaded) {
        runAfterStroke([this, pixelRatio = data.realValue] { changeDevicePixelRatio(pixelRatio); });
    }
}

// Adapts to another device pixel ratio. Keeps everything on the pages, including open text editors. If the user has
// zoomed, the size of the pages in device pixels stays the same.
void DocumentViewer::changeDevicePixelRatio(double pixelRatio)
{
    _dpiScaleFactor = pixelRatio;
    if (!_layout || !_layout->viewport().hasDimensions()) // not shown yet, so there is no position to keep
        return showDocument();
    const double scale = layoutScale();
    const Point2D offset = _scrollOffset / pixelRatio;
    for (const auto& page : _pages)
        page->setResolution(pixelRatio);
    configure(*_layout);
    if (_layout->isFitted()) {
        onViewportChanged(_layout->viewport(), _layout->scale());
    } else {
        const int pageNumber = _currentPage;
        _layout->goTo(pageNumber, scale, Point2D(), false);
        _layout->goTo(offset, false);
        makeCurrent(pageNumber);
        if (_tool)
            _tool->setScale(scale);
        // Emitted although the display scale is unchanged, because items on the pages depend on the layout scale.
        Q_EMIT displayScaleChanged(_displayScale);
    }
    _layout->update();
}

void DocumentViewer::geometryChange(const QRectF& now, const QRectF& old)
{
    QQuickItem::geometryChange(now, old);
    if (_layout)
        _layout->view().setSize(now.size().expandedTo({0, 0})); // avoids a negative height if the window is very low
}

void DocumentViewer::load()
{
    if (_isLoaded || !isComponentComplete() || !window())
        return;
    _isLoaded = true;
    _dpiScaleFactor = window()->effectiveDevicePixelRatio();
    attachDocument();
    _dial.show();
}

void DocumentViewer::unload()
{
    if (!std::exchange(_isLoaded, false))
        return;
    _dial.hide();
    detachDocument();
}

// Opening a document, and creating its pages and layout

QVariant DocumentViewer::documentToVariant() const
{
    return qml::toVariant(_document);
}

void DocumentViewer::setDocumentFromVariant(const QVariant& document)
{
    switchTo(qml::fromVariant<std::shared_ptr<ContextDoc>>(document));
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
    detachDocument();
    _document = std::move(document);
    _dial.rotation = {};
    createSelectionHelper();
    if (_isLoaded)
        attachDocument();
    Q_EMIT documentChanged();
}

void DocumentViewer::attachDocument()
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

void DocumentViewer::detachDocument()
{
    endGestures();
    _preparation.request_stop();
    _documentEvents.clear();
    _forms->hide();
    _isFitted = false;
    _requestedPage = 0;
    _pendingActions.clear();
    removeLayout();
    _pages.clear();
    if (_document && _document->view() == this)
        _document->detachView(*this);
}

void DocumentViewer::onLoadingStateChanged(DocLoadingState state)
{
    if (state != DocLoadingState::Ready && state != DocLoadingState::Opened)
        return;
    if (_document->view() != this || state == DocLoadingState::Ready)
        _document->attachView(*this); // opens a ready document, which calls this function again
    if (state == DocLoadingState::Opened)
        showDocument();
}

void DocumentViewer::showDocument()
{
    endGestures();
    removeLayout();
    _pages.clear();
    _cache = std::make_shared<DocumentCache>(_rasterizer);
    createPages();
    createLayout();
}

// Updates the pages after some were added, removed, rotated or moved. The current page keeps its position in the view.
void DocumentViewer::updateDocument()
{
    const int number = _currentPage;
    const auto page = getPage(number);
    const bool isShown = _layout && _layout->viewport().hasDimensions(); // otherwise there is no position to keep
    if (!isShown || !page || _document->pageCount.value() == 0)
        return showDocument();
    const double scale = _layout->scale();
    const double top = _layout->viewport().minY();
    const Point2D corner = _layout->cornerOn(*page);
    const bool wasFitted = _layout->isFitted();
    const auto pageInUse = pageWithActiveLayer();
    createPages();
    // Ends a stroke whose page was removed or recreated. This must happen before `apply`, which may replace the
    // scroller that is suspended during the stroke.
    if (pageInUse && getPage(pageInUse->pageNumber()) != pageInUse)
        endGestures();
    _layout->apply({_pages.begin(), _pages.end()}, _fitMode);
    if (getPage(page->pageNumber()) != page) { // the page was removed, or recreated with another size
        const int next = std::min(number, static_cast<int>(_pages.size()));
        if (wasFitted && !_layout->isSuspended()) { // also fit the page that is now at this position
            _layout->goTo(next, _fitMode, true);
            _layout->stop();
            const Point2D start = _layout->viewport().start();
            _layout->goTo({start.x, std::max(start.y, top / scale * _layout->scale())}, false);
        }
        return makeCurrent(next);
    }
    const bool isStillCurrent = _layout->currentPage() == page->pageNumber() && _layout->scale() == scale;
    if (isStillCurrent && _layout->cornerOn(*page).equalTo(corner, 0.5 / scale))
        return; // a running scroll animation continues
    _layout->goTo(page->pageNumber(), scale, corner, false);
    _layout->stop();
}

// Makes a page the current one without scrolling, even if the layout has chosen another visible page.
void DocumentViewer::makeCurrent(int page)
{
    if (_layout->currentPage() != page)
        _layout->goTo(page, _layout->scale(), _layout->cornerOn(*getPage(page)), false);
}

// Creates the pages. Reuses those whose size and rotation are unchanged, together with everything that is drawn on
// them.
void DocumentViewer::createPages()
{
    if (!_document) {
        Logger::write(SeverityLevel::Warning, QStringLiteral("Document is null"));
        return;
    }
    std::unordered_map<const IPdfPage*, std::shared_ptr<DocumentViewerPage>> known;
    for (auto& page : std::exchange(_pages, {})) {
        const PagePlacement now(*page->page(), page->screenBounds().start(), _layout->rotation);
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
    _forms->followPages();
}

// Lets the engine parse the page that will be shown first, while the layout positions all pages.
void DocumentViewer::prepare(std::shared_ptr<IPdfPage> page)
{
    _preparation.request_stop();
    _preparation = {};
    _cache->prepare(std::move(page), _preparation.get_token()).forget();
}

std::shared_ptr<DocumentViewerPage> DocumentViewer::createPage(std::shared_ptr<IPdfPage> page)
{
    auto viewerPage = std::make_shared<DocumentViewerPage>(_cache, std::move(page), _dpiScaleFactor);
    configure(*viewerPage);
    return viewerPage;
}

std::unique_ptr<IDocumentViewerLayout> DocumentViewer::createLayoutOf(DocLayoutMode mode)
{
    const auto paged = [](int pagesPerScreen, int skipCount) {
        return std::make_unique<DocumentViewerSingleLayout>(pagesPerScreen, spacing, /*isHorizontal=*/true, skipCount);
    };
    const auto grid = [](int skipCount) {
        return std::make_unique<DocumentViewerGridLayout>(
            2, spacing, /*isHorizontal=*/false, skipCount, /*isChild=*/false);
    };
    switch (mode) {
    case DocLayoutMode::Single:
        return paged(1, 0);
    case DocLayoutMode::SingleContinuous:
        return std::make_unique<DocumentViewerStackLayout>(
            spacing, /*spaceEdges=*/false, /*isHorizontal=*/false, /*isChild=*/false);
    case DocLayoutMode::Double:
        return paged(2, 0);
    case DocLayoutMode::DoubleContinuous:
        return grid(0);
    case DocLayoutMode::Cover:
        return paged(2, 1);
    case DocLayoutMode::CoverContinuous:
        return grid(1);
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
    layout->rotation = _dial.rotation;
    configure(*layout);
    _layoutEvents.push_back(layout->viewportChanged.subscribe(
        [this](auto&, const Rectangle2D& viewport, double scale) { onViewportChanged(viewport, scale); }));
    _layoutEvents.push_back(layout->suspensionChanged.subscribe( // queued, because a stroke is just starting or ending
        [this] { QMetaObject::invokeMethod(this, &DocumentViewer::onSuspensionChanged, Qt::QueuedConnection); }));
    _layoutEvents.push_back(layout->drawn.subscribe([document = _document] { document->onRendered().forget(); }));

    const int page = std::clamp(_currentPage, 1, static_cast<int>(_pages.size()));
    layout->apply({_pages.begin(), _pages.end()}, _fitMode);
    const bool isFresh = equalTo(_displayScale, 1, 1e-6) && _scrollOffset.isOrigin();
    if (isFresh)
        layout->goTo(page, _fitMode, false);
    else {
        layout->setFitMode(_fitMode);
        layout->goTo(page, layoutScale(), Point2D(), false);
        layout->goTo(_scrollOffset / _dpiScaleFactor, false);
        if (_isFitted)
            layout->beginFitted();
    }
    _layout = std::move(layout);
    _layout->view().setParentItem(this);
    _layout->view().setSize(size().expandedTo({0, 0}));
}

void DocumentViewer::removeLayout()
{
    _layoutEvents.clear();
    _layout.reset();
    Q_EMIT isDrawingChanged();
}

// Passing properties to pages and layout

void DocumentViewer::configure(DocumentViewerPage& page) const
{
    page.setScaleRange(_scaleRange);
    page.setIncludeAnnotations(_includeAnnotations);
    page.setHighlightForms(_highlightForms);
    page.setInvertColor(_isNightMode);
    page.setOverlayMode(_overlayMode);
}

void DocumentViewer::configure(IDocumentViewerLayout& layout) const
{
    constexpr double smallest = 0.1;
    layout.setScaleRange(
        {std::max(_scaleRange.min() / _dpiScaleFactor, smallest), _scaleRange.max() / _dpiScaleFactor});
    layout.intermediateThreshold = _intermediateThreshold;
    layout.disposalThreshold = _disposalThreshold;
    layout.setAnimatesTurns(_animatePageTransitions);
    layout.setCoveredWidth(_coveredWidth);
    layout.setMargin(_margin);
}

void DocumentViewer::configurePages()
{
    for (const auto& page : _pages)
        configure(*page);
    if (_layout)
        _layout->update();
}

void DocumentViewer::configureLayout()
{
    if (_layout)
        configure(*_layout);
}

// Synchronizing the position with the layout

void DocumentViewer::onViewportChanged(const Rectangle2D& viewport, double scale)
{
    const QScopedValueRollback internal(_isInternalChange, true);
    _isFitted = _layout->isFitted();
    if (!equalTo(scale * _dpiScaleFactor, _displayScale, 0.001))
        setDisplayScale(scale * _dpiScaleFactor);
    setScrollOffset(viewport.start() * _dpiScaleFactor);
    setCurrentPage(_layout->currentPage());
    _visiblePages = _layout->visiblePages();
    if (_tool)
        _tool->processVisiblePages(*this, getVisiblePages());
    if (_selection)
        _selection->onViewChanged();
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
        const Point2D possible = _layout->limit(offset / _dpiScaleFactor);
        _scrollOffset = possible * _dpiScaleFactor;
        _layout->goTo(possible, false);
    }
    Q_EMIT scrollOffsetChanged();
}

void DocumentViewer::setCurrentPage(int pageNumber)
{
    if (pageNumber == _currentPage)
        return;
    if (pageNumber != std::max(1, _currentPage)) // 0 means that no page was shown yet
        _preparation.request_stop();
    _currentPage = pageNumber;
    _requestedPage = 0;
    if (!_isLoaded)
        return;
    if (_pages.empty()) {
        Logger::write(SeverityLevel::Warning,
            QStringLiteral("Trying to set DocumentViewer.CurrentPage when there are none. Likely an async logic bug."));
        return;
    }
    if (!_isInternalChange) {
        const int wanted = std::clamp(pageNumber, 1, static_cast<int>(_pages.size()));
        _currentPage = wanted;
        navigateTo(wanted, true);
        _requestedPage = wanted;
    }
    Q_EMIT pageChanged(_currentPage);
}

void DocumentViewer::setDocLayoutMode(DocLayoutMode mode)
{
    if (mode == _docLayoutMode)
        return;
    _docLayoutMode = mode;
    if (!_pages.empty()) {
        const QScopedValueRollback internal(_isInternalChange, true);
        // The requested page may have been deleted or scrolled out of view.
        const int pageNumber = _visiblePages.contains(_requestedPage) ? _requestedPage : _currentPage;
        setCurrentPage(pageNumber);
        setDisplayScale(1);
        setScrollOffset({});
        removeLayout();
        createLayout();
        _requestedPage = pageNumber;
    }
    Q_EMIT docLayoutModeChanged();
}

void DocumentViewer::setFitMode(PageFitMode mode)
{
    const bool isOther = mode != std::exchange(_fitMode, mode);
    if (_layout)
        _layout->setFitMode(mode); // even the same mode, because the user may have zoomed
    if (isOther)
        Q_EMIT fitModeChanged();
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
        const bool isZoomKept = destination.fitMode == PageFitMode::Zoom;
        if (!isZoomKept)
            _layout->goTo(page.pageNumber(), destination.fitMode, true);
        else if (!destination.zoom)
            keepFitOn(page.pageNumber());
        if (isZoomKept || destination.zoom || destination.zoomPoint) {
            const double scale = destination.zoom.value_or(_layout->scale());
            const double room = (width() - _margin) / scale;
            // Calculated here, because the layout may not have positioned a distant page yet.
            const PagePlacement placement(*page.page(), {}, _layout->rotation);
            const Rectangle2D all = placement.screenBounds;
            Point2D corner = all.start();
            if (destination.zoomPoint)
                corner = destination.zoomPoint->transform(placement.layoutMatrix);
            // On a rotated page, the point may be at the lower edge. The view would then show the next page.
            if (page.page()->rotation() != PageRotation::None)
                corner.y = std::max(all.minY(), std::min(corner.y, all.maxY() - height() / scale));
            if (all.width() <= room && isSinglePage(_docLayoutMode)) // center the page, even if others are wider
                corner.x = all.center().x - room / 2;
            corner.x -= _margin / scale;
            _layout->goTo(page.pageNumber(), scale, corner.transform(placement.layoutMatrix.inverse()), true);
        }
        _requestedPage = page.pageNumber();
    }
    Q_EMIT triggerPageNavigationChanged();
}

// Fits this page if the current one is fitted, because it may have another size.
void DocumentViewer::keepFitOn(int pageNumber)
{
    if (_layout->isFitted())
        _layout->goTo(pageNumber, _layout->fitMode(), true);
}

void DocumentViewer::runAfterStroke(std::function<void()> move)
{
    if (_layout && _layout->isSuspended())
        _pendingActions.push_back(std::move(move));
    else
        move();
}

void DocumentViewer::onSuspensionChanged()
{
    for (auto& move : std::exchange(_pendingActions, {}))
        runGuarded([&] { runAfterStroke(std::move(move)); });
    // Emitted last, because the viewer may be resized in response. If a page was fitted to the new size first, a
    // pending change of the scale would be lost.
    Q_EMIT isDrawingChanged();
}

std::shared_ptr<DocumentViewerPage> DocumentViewer::pageWithActiveLayer() const
{
    const auto pages = getVisiblePages();
    const auto found = std::ranges::find_if(pages, &DocumentViewerPage::hasActiveLayer);
    return found == pages.end() ? nullptr : *found;
}

// Ends all gestures before the pages are replaced, and keeps what was drawn so far.
void DocumentViewer::endGestures()
{
    for (const auto& tool : {_tool, _toolInStroke})
        if (tool && tool->isBusy()) {
            tool->finishStroke();
            tool->cancel();
        }
}

void DocumentViewer::navigateTo(int pageNumber, bool useAnimations)
{
    if (_layout)
        _layout->showPage(pageNumber, useAnimations);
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

// Tools, selection and forms

void DocumentViewer::setTool(std::shared_ptr<IDocumentHandler> tool)
{
    if (tool == _tool)
        return;
    const auto old = std::exchange(_tool, std::move(tool));
    if (old && old->isInStroke())
        _toolInStroke = old;
    else if (old)
        old->cancel();
    setCursor(Qt::ArrowCursor);
    letPenWriteOnSelection();
    endEditing();
    if (_tool) {
        _tool->setScale(layoutScale());
        _tool->processVisiblePages(*this, getVisiblePages());
    }
    Q_EMIT toolChanged();
}

bool DocumentViewer::isWriting(const PointerSample& sample) const
{
    const bool isHand = sample.type == PointerType::Pen || (sample.type == PointerType::Touch && _useTouchToAnnotate);
    return isHand && !sample.isBarrelPressed() && _tool && _tool->isWriting();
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
    createSelectionHelper();
    Q_EMIT selectedAnnotationsChanged();
}

void DocumentViewer::setSelectedText(ObservableCollectionBase* selection)
{
    if (selection == _selectedText)
        return;
    _selectedText = dynamic_cast<SelectedText*>(selection);
    createSelectionHelper();
    Q_EMIT selectedTextChanged();
}

void DocumentViewer::createSelectionHelper()
{
    _selection.reset();
    if (_selectedAnnotations && _selectedText)
        _selection = std::make_unique<DocumentViewerSelectionHelper>(*this, *_selectedAnnotations, *_selectedText);
    Q_EMIT selectionAreaChanged();
}

QRectF DocumentViewer::selectionArea() const
{
    return _selection ? toQt(_selection->area()) : QRectF();
}

void DocumentViewer::selectText(std::shared_ptr<const TextSelectionArgs> selection)
{
    if (_selection)
        _selection->selectText(std::move(selection));
}

bool DocumentViewer::selectNone()
{
    const auto* const annotations = selectedAnnotations();
    const auto* const text = selectedText();
    const bool hasSelection = (annotations && !annotations->isEmpty()) || (text && !text->isEmpty());
    selectText(nullptr);
    return hasSelection;
}

void DocumentViewer::letPenWriteOnSelection()
{
    if (_selection)
        _selection->letPenWrite();
}

bool DocumentViewer::zoomToSelection()
{
    constexpr double padding = 125;
    const auto page = _selection && _selection->hasSelection() ? _selection->page() : nullptr;
    if (!_layout || !page)
        return false;
    _layout->goTo(page->pageNumber(), _selection->bounds(), padding, true);
    return true;
}

bool DocumentViewer::showFormElements(
    const std::shared_ptr<DocumentViewerPage>& page, const std::shared_ptr<IPdfWidget>& widget)
{
    return _forms->show(page, widget);
}

bool DocumentViewer::enterForm()
{
    const auto page = getPage(_currentPage);
    return page && _forms->enter(page);
}

void DocumentViewer::hideAllForms()
{
    _forms->hide();
}

void DocumentViewer::endEditing()
{
    if (const auto* const focused = window() ? window()->activeFocusItem() : nullptr; focused && isAncestorOf(focused))
        forceActiveFocus();
    hideAllForms();
}

PageDestination DocumentViewer::place() const
{
    const auto page = getPage(_currentPage);
    if (!_layout || !page)
        return {};
    const auto zoom = _layout->isFitted() ? std::nullopt : std::optional(_layout->scale());
    const Point2D corner = _layout->cornerOn(*page).transform(page->layoutMatrix());
    const Point2D besideMargin = corner + Point2D(_margin / _layout->scale(), 0);
    return {.pageNumber = _currentPage,
        .fitMode = PageFitMode::Zoom,
        .zoom = zoom,
        .zoomPoint = besideMargin.transform(page->layoutMatrix().inverse())};
}

bool DocumentViewer::isInStroke() const
{
    const auto isWriting = [](const auto& tool) { return tool && tool->isInStroke(); };
    return isWriting(_tool) || isWriting(_toolInStroke);
}

// Cancels the current gesture, unless it is a stroke.
bool DocumentViewer::cancelInteraction()
{
    if (_tool && _tool->isBusy() && !_tool->isInStroke()) {
        _tool->cancel();
        return true;
    }
    return _selection && _selection->cancelDrag();
}

Task<> DocumentViewer::finishOpenEditors()
{
    for (const auto& tool : {_tool, _toolInStroke})
        if (tool)
            tool->finishStroke();
    return _forms->finish();
}

// Writes the input in form fields to the document. Does not close the fields, and does not interrupt a stroke.
Task<> DocumentViewer::commitOpenEditors()
{
    return _forms->finish();
}

void DocumentViewer::notifyFailure(const QString& consequence) const
{
    const auto failure = std::current_exception();
    if (failure)
        Logger::write(failure, true);
    if (_context)
        _context->notifications().notify(failure ? consequence + u' ' + textForUser(failure) : consequence);
}

// Finding pages, and showing parts of them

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

std::shared_ptr<DocumentViewerPage> DocumentViewer::getNearestPage(const Point2D& docViewPoint) const
{
    const auto pages = getVisiblePages();
    const auto distance = [&](const auto& page) {
        return transformDocViewPointToPagePoint(docViewPoint, page->pageNumber()).distanceTo(page->cropBounds());
    };
    const auto nearest = std::ranges::min_element(pages, {}, distance);
    return nearest == pages.end() ? nullptr : *nearest;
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
    const auto color = _isNightMode ? ColorComponents(255, 255, 0, 77) : ColorComponents(0, 0, 255, 77);
    const auto highlight = std::make_shared<ViewerHighlight>(rectangle, color);
    page->attach(*highlight, rectangle.bottomLeft());
    return Subscription([highlight] { }); // keeps the item alive until the caller releases the subscription
}

bool DocumentViewer::isRegionVisible(quint32 pageNumber, const Rectangle2D& region) const
{
    const auto page = getPage(static_cast<int>(pageNumber));
    return page && page->state() == PageRenderMode::Visible && page->visiblePage().intersectsWith(region);
}

Rectangle2D DocumentViewer::visiblePart(quint32 pageNumber) const
{
    const int number = static_cast<int>(pageNumber);
    const auto page = getPage(number);
    if (!page || page->state() != PageRenderMode::Visible)
        return {};
    // All four corners are needed, because the user can rotate the pages by any angle (RotationDial).
    const auto toPage = [&](double x, double y) { return transformDocViewPointToPagePoint({x, y}, number); };
    const std::array uncovered = {
        toPage(_coveredWidth, 0), toPage(width(), 0), toPage(width(), height()), toPage(_coveredWidth, height())};
    return page->visiblePage().intersect(Rectangle2D::from(uncovered));
}

void DocumentViewer::showRegion(quint32 pageNumber, const Rectangle2D& region)
{
    runAfterStroke([=, this] {
        const auto page = getPage(static_cast<int>(pageNumber));
        if (!_layout || !page)
            return;
        constexpr double room = 48; // for controls that cover the edges of the view
        const double scale = _layout->scale();
        const Rectangle2D wanted = region.pad(room / scale).intersect(page->cropBounds());
        const Rectangle2D place = wanted.transform(page->layoutMatrix()).bounds().scale(scale);
        const Point2D corner = _layout->cornerOn(*page).transform(page->layoutMatrix()) * scale;
        const Rectangle2D view = Rectangle2D::from(corner, width(), height());
        const bool isOnScreen = _layout->visiblePages().contains(page->pageNumber());
        if (isOnScreen && page->visiblePage().contains(wanted) && place.minX() >= view.minX() + _coveredWidth) {
            makeCurrent(page->pageNumber());
            _requestedPage = page->pageNumber();
            return;
        }
        if (!_layout->isTypedOn())
            keepFitOn(page->pageNumber());
        if (_layout->scale() != scale)
            return showRegion(pageNumber, region); // the positions above are for the old scale
        const Point2D offset(
            scrollToShow(place.minX(), place.maxX(), view.minX() + _coveredWidth, view.maxX()) - _coveredWidth,
            scrollToShow(place.minY(), place.maxY(), view.minY(), view.maxY()));
        _layout->goTo(page->pageNumber(), scale, (offset / scale).transform(page->layoutMatrix().inverse()), true);
        _requestedPage = page->pageNumber();
    });
}

void DocumentViewer::keepRegionVisible(quint32 pageNumber, const Rectangle2D& region)
{
    if (!isRegionVisible(pageNumber, region))
        return;
    const auto visiblePart = region.intersect(getPage(static_cast<int>(pageNumber))->visiblePage());
    const auto scrollBack = [=, this] {
        constexpr double tolerance = 1;
        const auto page = getPage(static_cast<int>(pageNumber));
        if (page && !page->visiblePage().contains(visiblePart, tolerance))
            showRegion(pageNumber, visiblePart);
    };
    QMetaObject::invokeMethod(this, scrollBack, Qt::QueuedConnection);
}

void DocumentViewer::setRasterizer(std::shared_ptr<IPdfRasterizer> rasterizer)
{
    _rasterizer = std::move(rasterizer);
    if (_layout)
        showDocument();
}

// Rotates the pages by the angle that the user has set with the rotary dial. Keeps the scroll position.
void DocumentViewer::applyRotation()
{
    if (!_layout || !_layout->viewport().hasDimensions())
        return;
    const Rectangle2D before = _layout->extent();
    const Point2D position = _layout->viewport().start();
    const int pageNumber = _currentPage;
    _layout->rotation = _dial.rotation;
    _layout->apply();
    const Rectangle2D after = _layout->extent();
    _layout->goTo({position.x / before.width() * after.width(), position.y / before.height() * after.height()}, false);
    makeCurrent(pageNumber);
}

void DocumentViewer::keyPressEvent(QKeyEvent* event)
{
    runGuarded([&] { _input.pressKey(*event); });
}
