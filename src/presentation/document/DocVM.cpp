#include <presentation/document/DocVM.h>

#include <context/analytics/IAnalytics.h>
#include <context/INotification.h>
#include <context/ITranslation.h>
#include <context/tools/ITools.h>
#include <document/DocumentExtensions.h>
#include <framework/KnownValue.h>
#include <framework/Texts.h>
#include <presentation/pages/PaperNames.h>

#include <QFileInfo>
#include <QJsonDocument>
#include <QJsonObject>
#include <QLocale>

namespace {

// Lock for reading and writing the files with view settings. When a document is shown again, its settings must not be
// read before its previous view model has written them. All documents share one lock, because "Save as" may rename the
// data folder that contains the settings.
AsyncLock& viewSettingsLock()
{
    static AsyncLock lock;
    return lock;
}

double finiteOr(double defaultValue, const QJsonValue& json)
{
    const double value = json.toDouble(defaultValue);
    return std::isfinite(value) ? value : defaultValue;
}

template <class Enum> Enum knownOr(Enum defaultValue, const QJsonValue& json)
{
    const auto value = static_cast<Enum>(json.toInt(-1));
    return isKnownValue(value) ? value : defaultValue;
}

QString nameOf(bool value)
{
    return value ? QStringLiteral("True") : QStringLiteral("False");
}

// Formats the day of the week, the date and the time for the user's locale.
QString textOf(const QDateTime& date)
{
    const int day = date.toLocalTime().date().dayOfWeek();
    return date.isValid() ? QLocale().dayName(day, QLocale::ShortFormat) + u' ' + readableDate(date) : QString();
}

// Reads the children of a bookmark recursively. In malformed documents, an outline may contain itself, or be nested too
// deeply: `visited` and `levels` limit that.
std::vector<BookmarkBranch> readBranches(IPdfDocForView& document, const std::shared_ptr<IPdfBookmark>& parent,
    std::set<std::shared_ptr<IPdfBookmark>>& visited, int levels = 100)
{
    std::vector<BookmarkBranch> branches;
    for (const auto& bookmark : document.searchBookmarks(parent))
        if (levels > 0 && visited.insert(bookmark).second)
            branches.push_back({bookmark, readBranches(document, bookmark, visited, levels - 1)});
    return branches;
}

} // namespace

DocVM::DocVM(Presentation& presentation, std::unique_ptr<IDocVMDocDelegate> docDelegate, IDocVMAppDelegate& appDelegate)
    : overlayModes(createPatternSelection(IMain::pageGridModes(), presentation.context.translation())),
      _presentation(presentation), _context(presentation.context), _docDelegate(std::move(docDelegate)),
      _appDelegate(appDelegate)
{
}

Task<std::shared_ptr<DocVM>> DocVM::create(
    Presentation& presentation, std::shared_ptr<ContextDoc> document, IDocVMAppDelegate& appDelegate)
{
    auto docState = std::make_unique<DocState>(std::move(document));
    const auto viewModel = makeShared<DocVM>(presentation, std::move(docState), appDelegate);
    if (!co_await viewModel->loadCachedViewSettings()) {
        auto& settings = presentation.context.settings();
        viewModel->_docLayoutMode = settings.defaultDocLayoutMode.value();
        viewModel->_pageFitMode = settings.defaultPageViewMode.value();
        viewModel->_isNightMode = settings.useNightViewMode.value();
    }
    viewModel->createParts();
    co_return viewModel;
}

void DocVM::createParts()
{
    const auto own = [this](const auto& part) {
        part->setParentViewModel(this);
        return part;
    };
    setSelectionMenuVM(
        own(makeShared<SelectionMenuVM>(_presentation, *this, makeShared<EditAnnotsVM>(_context, *this))));
    setManipulationInsertViewModel(own(makeShared<InsertPageOptionsViewModel>(_context, *this)));
    setManipulationRotateViewModel(own(makeShared<RotatePageOptionsViewModel>(_context, *this)));
    setManipulationDeleteViewModel(own(makeShared<DeletePageOptionsViewModel>(_context, *this)));
    _searchVM = own(makeShared<DocumentSearchViewModel>(*this));
    const SearchTerms& terms = contextDoc()->searchTerms;
    _searchVM->setQuery(terms.text);
    _searchVM->setIsCaseSensitive(terms.isCaseSensitive);
    _searchVM->setIsWholeWord(terms.isWholeWord);
    _markupHistoryVM = own(makeShared<MarkupHistoryViewModel>(*this));
    _bookmarksVM = own(makeShared<BookmarksViewModel>(_context, *this));
    setNavigationTools(own(makeShared<DocNavigationVM>(_searchVM, _markupHistoryVM, _bookmarksVM)));
}

template <class Value, class... Names> void DocVM::notifyOnChange(const Value& value, Names... names)
{
    _subscriptions.push_back(value.changed.subscribe([this, names...](auto&&...) { notify({names...}); }));
}

Task<> DocVM::onInitialize()
{
    const ContextDoc& document = *contextDoc();
    notifyOnChange(_context.tools().currentTool(), "tool");
    notifyOnChange(document.loadingState, "loadingState", "hasOptions", "isPasswordProtected", "docAuthor");
    notifyOnChange(document.savingState, "savingState");
    notifyOnChange(document.sourceName, "name");
    notifyOnChange(document.sourcePath, "path", "fileFolder");
    notifyOnChange(document.fileSize, "fileSize", "fileSizeText");
    notifyOnChange(document.dateCreated, "dateCreated", "dateCreatedText");
    notifyOnChange(document.dateModified, "dateModified", "dateModifiedText");
    notifyOnChange(document.title, "documentTitle");
    notifyOnChange(document.hasUnsavedChanges, "hasUnsavedChanges");
    notifyOnChange(_context.settings().defaultDocLayoutMode, "defaultView");
    notifyOnChange(_context.settings().defaultPageViewMode, "defaultView");
    _subscriptions.push_back(overlayModes.propertyChanged.subscribe([this](const QString& name) {
        if (name != u"index")
            return;
        _hasUnsavedViewSettings = true;
        notify({"selectedOverlayMode"});
    }));
    const auto updateBookmarks = [this](const auto&...) {
        if (_bookmarksVM->isActive())
            _bookmarksVM->updateBookmarks().forget();
    };
    // A document has no pages until it is loaded and unlocked. Only then, the restored page number can be checked, and
    // bookmarks and markup can be read.
    const auto onPageCountChanged = [this, updateBookmarks](ContextDoc*, quint32 old, quint32 count) {
        if (old == 0 && count > 0) {
            changePage(std::clamp(_currentPage, 1, static_cast<int>(count)));
            updateBookmarks();
            _markupHistoryVM->notifyDocModified();
        }
        const int highest = std::max(static_cast<int>(count), 1);
        manipulationInsertViewModel()->setPageCount(highest);
        manipulationRotateViewModel()->setPageCount(highest);
        manipulationDeleteViewModel()->setPageCount(highest);
        notify({"pageCount"});
    };
    _subscriptions.push_back(document.pageCount.attachAndNotify(onPageCountChanged));
    _subscriptions.push_back(selectedElements.changed.subscribe(
        [this](const auto&) { selectionMenuVM()->notifyElementSelectionChanged(); }));
    _subscriptions.push_back(
        selectedText.changed.subscribe([this](const auto&) { selectionMenuVM()->notifyTextSelectionChanged(); }));
    _subscriptions.push_back(
        document.docStructureChanged.subscribe([this](const auto& args) { onStructureChanged(args); }));
    for (const auto* const event : {&document.bookmarkAdded, &document.bookmarkModified, &document.bookmarkRemoved})
        _subscriptions.push_back(event->subscribe(updateBookmarks));
    _subscriptions.push_back(document.docLayoutModified.subscribe([this, updateBookmarks] {
        deselectOnDeletedPages(selectedElements);
        deselectOnDeletedPages(selectedText);
        updateBookmarks();
        _searchVM->refreshPageNumbers();
    }));
    _subscriptions.push_back(
        document.changeCount.changed.subscribe([this](const auto&...) { _markupHistoryVM->notifyDocModified(); }));
    return completedTask();
}

// Deselects elements and text on deleted pages. Otherwise, the user could still copy them, without seeing them.
template <class List> void DocVM::deselectOnDeletedPages(List& selection)
{
    auto removed = selection.items();
    std::erase_if(removed, [this](const auto& selected) { return hasPage(selected->page()); });
    selection.removeAll(removed);
}

Task<> DocVM::onDispose()
{
    _subscriptions.clear();
    contextDoc()->searchTerms = {_searchVM->query(), _searchVM->isCaseSensitive(), _searchVM->isWholeWord()};
    _cacheThrottler.endWindow();
    co_await navigationTools()->disposeAsync();
    co_await withLoggedFailure(_clipboard.replaceCopiesByRecords());
    co_await saveCachedViewSettings();
}

// Restores the view settings. Returns false if there are none, or if they cannot be read.
Task<bool> DocVM::loadCachedViewSettings()
{
    const auto lock = co_await viewSettingsLock().lock();
    try {
        const auto directory = _docDelegate->getCacheDir();
        const auto file = directory ? co_await directory->getFile(DocumentScratch::viewSettingsName) : nullptr;
        if (!file)
            co_return false;
        const auto json = QJsonDocument::fromJson((co_await file->readText()).toUtf8());
        if (!json.isObject())
            co_return false;
        _currentPage = std::max(json[u"CurrentPage"].toInt(1), 1);
        if (const int count = getPageCount(); count > 0)
            _currentPage = std::min(_currentPage, count);
        const double scale = finiteOr(1, json[u"Scale"]);
        // Accepts scales below the range, because fitting a long page may need them.
        _scale = scale > 0 && !scaleRange().isOver(scale) ? scale : 1;
        _isFitted = json[u"IsFitted"].toBool(false);
        _scrollOffset = {finiteOr(0, json[u"HorizontalOffset"]), finiteOr(0, json[u"VerticalOffset"])};
        _docLayoutMode = knownOr(_context.settings().defaultDocLayoutMode.value(), json[u"DocLayoutMode"]);
        _pageFitMode = knownOr(PageFitMode::FitPage, json[u"PageFitMode"]);
        _isNightMode = json[u"IsNightMode"].toBool(false);
        _includeAnnotations = json[u"AreAnnotationsVisible"].toBool(true);
        overlayModes.set(knownOr(PageOverlayMode::None, json[u"OverlayMode"]));
        co_return true;
    } catch (...) {
        co_return false;
    }
}

void DocVM::saveViewSettingsSoon()
{
    _hasUnsavedViewSettings = true;
    if (!isDisposed())
        saveViewSettingsAfterDelay().forget();
}

Task<> DocVM::saveViewSettingsAfterDelay()
{
    const auto self = sharedFrom(this);
    if (co_await _cacheThrottler.requestExecute())
        co_await saveCachedViewSettings();
}

Task<> DocVM::saveCachedViewSettings()
{
    const auto self = sharedFrom(this);
    const auto lock = co_await viewSettingsLock().lock();
    if (!std::exchange(_hasUnsavedViewSettings, false))
        co_return;
    try {
        const auto directory = _docDelegate->getCacheDir();
        if (!directory)
            co_return;
        const QJsonObject json{{"CurrentPage", _currentPage}, {"Scale", _scale}, {"HorizontalOffset", _scrollOffset.x},
            {"VerticalOffset", _scrollOffset.y}, {"DocLayoutMode", static_cast<int>(_docLayoutMode)},
            {"PageFitMode", static_cast<int>(_pageFitMode)}, {"IsNightMode", _isNightMode},
            {"AreAnnotationsVisible", _includeAnnotations}, {"IsFitted", _isFitted},
            {"OverlayMode", static_cast<int>(selectedOverlayMode())}};
        const auto file =
            co_await directory->createFile(DocumentScratch::viewSettingsName, CollisionOption::OpenIfExists);
        co_await file->writeText(QString::fromUtf8(QJsonDocument(json).toJson()));
    } catch (...) {
        _hasUnsavedViewSettings = true; // so that the next change writes the settings again
        Logger::write(std::current_exception(), true);
    }
}

void DocVM::setScale(double scale)
{
    if (!std::isfinite(scale) || !setProperty(_scale, scale, {"scale"}))
        return;
    saveViewSettingsSoon();
    _appDelegate.scaleChanged(scale);
}

void DocVM::setIsFitted(bool isFitted)
{
    if (std::exchange(_isFitted, isFitted) != isFitted)
        saveViewSettingsSoon();
}

// Sets the current page. Does nothing while the document has no pages, for example because it is locked, so that the
// restored page number is kept.
void DocVM::changePage(int page)
{
    const int before = _currentPage;
    if (getPageCount() == 0 || !setProperty(_currentPage, page, {"currentPage"}))
        return;
    manipulationInsertViewModel()->onCurrentPageChanged(before, page);
    manipulationRotateViewModel()->onCurrentPageChanged(before, page);
    manipulationDeleteViewModel()->onCurrentPageChanged(before, page);
    saveViewSettingsSoon();
    reportCurrentPage();
}

void DocVM::reportCurrentPage()
{
    _bookmarksVM->updateCurrentPage(_currentPage);
    reportNavigationState();
}

void DocVM::reportNavigationState()
{
    _appDelegate.pageChanged(
        _currentPage, _pageNavigationHistory.canMovePageBack(), _pageNavigationHistory.canMovePageForward());
}

void DocVM::showBeginningOf(int page)
{
    if (page != _currentPage)
        return changePage(page);
    goTo({.pageNumber = page, .fitMode = PageFitMode::Zoom}); // keeps the current zoom
    reportNavigationState();
}

void DocVM::changePageWithHistory(int toPage)
{
    toPage = std::min(std::max(toPage, 1), getPageCount());
    if (toPage == 0)
        return;
    addToHistory({.pageNumber = toPage});
    showBeginningOf(toPage);
}

void DocVM::jumpTo(const PageDestination& destination)
{
    addToHistory(destination);
    goTo(destination);
    reportNavigationState(); // updates Back and Forward before the viewer has reached the page
}

// Adds a jump to the navigation history. If two pages are shown side by side, the viewer always reports the left one as
// the current page. So a jump to the right page is stored as a jump to the left one.
void DocVM::addToHistory(PageDestination destination)
{
    const int page = destination.pageNumber;
    const bool isLeft = page % 2 == (::isCoverPage(_docLayoutMode) ? 0 : 1);
    if (!::isSinglePage(_docLayoutMode) && !isLeft && page > 1)
        destination = {.pageNumber = page - 1};
    _pageNavigationHistory.addPageJump(currentPosition(), destination);
}

// Returns the current position if the viewer knows it, otherwise only the current page.
PageDestination DocVM::currentPosition() const
{
    const auto* const view = contextDoc()->view();
    PageDestination position = view ? view->place() : PageDestination();
    if (position.pageNumber != _currentPage)
        position = {.pageNumber = _currentPage};
    return position;
}

void DocVM::show(PageDestination destination)
{
    if (!destination.zoomPoint || !contextDoc()->view())
        return changePage(destination.pageNumber);
    if (!destination.zoom)
        destination.fitMode = _pageFitMode;
    goTo(destination);
}

void DocVM::moveInHistory(void (PageNavigationHistory::*move)(const PageDestination&))
{
    const int page = _currentPage;
    _pageNavigationHistory.removeDeletedPages(); // onStructureChanged() may not have been called yet
    (_pageNavigationHistory.*move)(currentPosition());
    if (page == _currentPage)
        reportNavigationState(); // if the page has changed, changePage() has already called this
}

void DocVM::turnPages(int direction)
{
    const int count = getPageCount();
    const int step = ::isSinglePage(_docLayoutMode) ? 1 : 2;
    if (count > 0)
        changePage(std::clamp(_currentPage + direction * step, 1, count));
}

// Corrects the current page after pages were deleted, unless a viewer shows the document and reports the new number.
void DocVM::onStructureChanged(const StructureChangedArgs& args)
{
    if (args.pagesDeleteArgs && !contextDoc()->view()) {
        const auto isBefore = [this](quint32 page) { return static_cast<int>(page) <= _currentPage; };
        const auto deletedCount = std::ranges::count_if(args.pagesDeleteArgs->pageNumbers, isBefore);
        changePage(std::clamp(_currentPage - static_cast<int>(deletedCount), 1, std::max(getPageCount(), 1)));
    }
    _pageNavigationHistory.removeDeletedPages();
    reportCurrentPage();
}

void DocVM::setDocLayoutMode(DocLayoutMode mode)
{
    if (!setProperty(
            _docLayoutMode, mode, {"docLayoutMode", "isSinglePage", "isDoublePage", "isCoverPage", "isContinuousMode"}))
        return;
    saveViewSettingsSoon();
    trackEvent(QStringLiteral("Changed Document Layout Mode To ") + enumeratorName(mode));
}

void DocVM::setPageFitMode(PageFitMode mode)
{
    if (!setProperty(_pageFitMode, mode, {"pageFitMode", "isFitToPage", "isFitToHeight", "isFitToWidth"}))
        return;
    saveViewSettingsSoon();
    trackEvent(QStringLiteral("Changed Document Page Fit Mode To ") + enumeratorName(mode));
}

void DocVM::setIsContinuousMode(bool isContinuous)
{
    setDocLayoutMode(isContinuous ? asContinuous(_docLayoutMode) : asNonContinuous(_docLayoutMode));
}

// Selects a fit mode. If it is selected already, applies it again, because the user may have changed the zoom since.
void DocVM::applyPageFit(bool isChosen, PageFitMode mode)
{
    if (!isChosen)
        return;
    if (mode == _pageFitMode)
        zoomToFit(mode);
    else
        setPageFitMode(mode);
}

void DocVM::saveViewAndLayout()
{
    _context.settings().defaultPageViewMode.set(_pageFitMode);
    _context.settings().defaultDocLayoutMode.set(_docLayoutMode);
}

void DocVM::resetViewAndLayout()
{
    setDocLayoutMode(_context.settings().defaultDocLayoutMode.value());
    applyPageFit(true, _context.settings().defaultPageViewMode.value());
}

void DocVM::zoomToFit(PageFitMode mode)
{
    _triggerZoomToFitMode = mode;
    notify({"triggerZoomToFitMode"});
}

void DocVM::goTo(const PageDestination& destination)
{
    _triggerPageNavigation = destination;
    notify({"triggerPageNavigation"});
}

void DocVM::setScrollOffset(const Point2D& offset)
{
    if (std::isfinite(offset.x) && std::isfinite(offset.y) && setProperty(_scrollOffset, offset, {"scrollOffset"}))
        saveViewSettingsSoon();
}

// The visibility of annotations and the night mode are only written together with the next change of the page, the zoom
// or the scroll position, or when the document is hidden.
void DocVM::setIncludeAnnotations(bool include)
{
    if (!setProperty(_includeAnnotations, include, {"includeAnnotations"}))
        return;
    _hasUnsavedViewSettings = true;
    trackEvent(QStringLiteral("Changed Document Annotation Visible ") + nameOf(include));
}

void DocVM::setIsNightMode(bool isNightMode)
{
    if (!setProperty(_isNightMode, isNightMode, {"isNightMode"}))
        return;
    _hasUnsavedViewSettings = true;
    trackEvent(QStringLiteral("Changed Document Night Mode ") + nameOf(isNightMode));
}

void DocVM::setSelectedOverlayMode(PageOverlayMode mode)
{
    if (mode == selectedOverlayMode())
        notify({"selectedOverlayMode"});
    else
        overlayModes.set(mode);
}

Tool* DocVM::tool() const
{
    return _context.tools().currentTool().value().get();
}

QString DocVM::fileFolder() const
{
    return path().isEmpty() ? QString() : QFileInfo(path()).path();
}

QString DocVM::fileSizeText() const
{
    return readableFileSize(fileSize());
}

QString DocVM::dateCreatedText() const
{
    return textOf(dateCreated());
}

QString DocVM::dateModifiedText() const
{
    return textOf(dateModified());
}

QString DocVM::defaultView() const
{
    const auto& translation = _context.translation();
    return translation.get(_context.settings().defaultDocLayoutMode.value()) + QStringLiteral(", ")
        + translation.get(_context.settings().defaultPageViewMode.value()).toLower();
}

bool DocVM::hasOptions() const
{
    return loadingState() == DocLoadingState::Blank || loadingState() == DocLoadingState::Opened;
}

Task<QByteArray> DocVM::createThumbnail(quint32 width, quint32 height, std::stop_token token) const
{
    throwIfDisposed();
    return _docDelegate->getThumb(1, width, height, std::move(token));
}

void DocVM::trackEvent(const QString& action) const
{
    _context.analytics().trackEvent(AnalyticsCategory::Document, action);
}

std::shared_ptr<IPdfPage> DocVM::getPage(int pageNumber) const
{
    const bool exists = pageNumber >= 1 && pageNumber <= getPageCount();
    return exists ? contextDoc()->getPage(static_cast<quint32>(pageNumber)) : nullptr;
}

bool DocVM::hasPage(const std::shared_ptr<IPdfPage>& page) const
{
    return page && getPage(static_cast<int>(page->pageNumber())) == page;
}

std::shared_ptr<IPdfPage> DocVM::targetPage() const
{
    return getPage(std::min(std::max(_currentPage, 1), getPageCount()));
}

void DocVM::select(IEditAnnotsVMDelegate::Elements elements)
{
    selectedText.clear();
    selectedElements.clear();
    selectedElements.addRange(std::move(elements));
}

void DocVM::selectElements(ISelectionMenuVMDelegate::Elements newElements)
{
    selectedElements.addRange(std::move(newElements));
}

Task<> DocVM::deletePages(std::vector<quint32> pages)
{
    return getDataEditor()->deletePages(PagesDeleteArgs(std::move(pages)));
}

Task<bool> DocVM::notificationsConfirm(QString title, QString message)
{
    return _context.notifications().confirm(title, message);
}

Task<> DocVM::modalEnqueue(std::shared_ptr<IDialogOperation> operation)
{
    return _presentation.main.modal().enqueue(std::move(operation));
}

void DocVM::gotoBookmark(Bookmark bookmark)
{
    const auto target = bookmark->targetPage();
    if (!target)
        return;
    PageDestination destination;
    destination.pageNumber = static_cast<int>(target->pageNumber());
    destination.fitMode = PageFitMode::Zoom; // keeps the current zoom
    if (isAny(bookmark->fitMode(), {PageFitMode::Zoom, PageFitMode::FitWidth}))
        destination.zoomPoint = bookmark->offset();
    jumpTo(destination);
}

Task<DocVM::Bookmark> DocVM::addBookmark(std::shared_ptr<DataBookmark> data)
{
    return getDataEditor()->addBookmark(std::move(data));
}

Task<> DocVM::updateBookmark(Bookmark bookmark, std::shared_ptr<DataBookmark> data)
{
    return getDataEditor()->updateBookmark(std::move(bookmark), std::move(data));
}

Task<> DocVM::deleteBookmark(Bookmark bookmark)
{
    return getDataEditor()->deleteBookmark(std::move(bookmark));
}

Task<std::vector<BookmarkBranch>> DocVM::readOutline()
{
    const auto document = _docDelegate->getPdf();
    if (!contextDoc()->isReady())
        co_return {};
    co_await toPool();
    std::set<Bookmark> visited;
    co_return readBranches(*document, nullptr, visited);
}

Task<MarkupHistoryData> DocVM::getMarkupHistory(MarkupHistoryFilters filters, std::stop_token token)
{
    const auto document = _docDelegate->getPdf();
    if (!contextDoc()->isReady())
        co_return {};
    co_await toPool();
    co_return document->getMarkupHistory(filters, token);
}

Task<> DocVM::searchText(QString pattern, bool isCaseSensitive, bool matchWord,
    std::function<void(const DocumentSearchResult&)> found, std::stop_token token)
{
    const auto document = _docDelegate->getPdf();
    if (!contextDoc()->isReady())
        co_return;
    co_await toPool();
    document->searchText(pattern, isCaseSensitive, matchWord, found, token);
}

void DocVM::showRegion(const std::shared_ptr<IPdfPage>& page, const Rectangle2D& region)
{
    if (!hasPage(page)) // it was deleted
        return;
    const int number = static_cast<int>(page->pageNumber());
    auto* const view = contextDoc()->view();
    if (!view)
        return changePageWithHistory(number);
    if (number != _currentPage)
        addToHistory({.pageNumber = number});
    view->showRegion(static_cast<quint32>(number), region);
    reportCurrentPage();
}

Subscription DocVM::highlightLines(const std::shared_ptr<IPdfPage>& page, const std::vector<Rectangle2D>& lines)
{
    showRegion(page, lines.front());
    auto* const view = contextDoc()->view();
    if (!view || !hasPage(page))
        return {};
    const auto marks = std::make_shared<std::vector<Subscription>>();
    for (const Rectangle2D& line : lines)
        marks->push_back(view->createHighlight(page->pageNumber(), line));
    return Subscription([marks] { marks->clear(); });
}
