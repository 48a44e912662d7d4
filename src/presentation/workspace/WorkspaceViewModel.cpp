#include <presentation/workspace/WorkspaceViewModel.h>

#include <context/analytics/IAnalytics.h>
#include <context/files/IFiles.h>
#include <context/INavigation.h>
#include <context/INotification.h>
#include <framework/Delay.h>
#include <framework/ObservableWaits.h>
#include <framework/ScopedRelease.h>
#include <framework/Steps.h>
#include <framework/Texts.h>
#include <presentation/dialogs/MergePromptFormVM.h>
#include <presentation/dialogs/MessageViewModel.h>
#include <presentation/dialogs/PrintAdvancedVM.h>
#include <presentation/dialogs/TextEntryViewModel.h>
#include <presentation/files/LandingViewModel.h>
#include <presentation/RunCommand.h>
#include <presentation/start/WalkthroughViewModel.h>

using namespace std::chrono_literals;

namespace {

constexpr double zoomPrettifierFactor = 2;

std::vector<QUuid> idsOf(const std::vector<std::shared_ptr<ContextDoc>>& documents)
{
    std::vector<QUuid> ids;
    for (const auto& document : documents)
        ids.push_back(document->docId);
    return ids;
}

bool isInStroke(const ContextDoc& document)
{
    return document.loadingState.value() == DocLoadingState::Opened && document.view()->isInStroke();
}

} // namespace

WorkspaceViewModel::WorkspaceViewModel(PresentationServices services, IAppContext& context)
    : _context(context), _presentation(std::move(services), context, *this),
      _protractorVM(makeShared<ProtractorViewModel>(_presentation.radial))
{
    setProtractor(_protractorVM);
    setMenuVM(makeShared<MainMenuVM>(_presentation, *this));
    setFavouriteToolsVM(makeShared<FavouriteToolsViewModel>(_presentation, *this));
    commandShowHelp.setIsEnabled(!_presentation.deployment.help.isEmpty());
}

Task<> WorkspaceViewModel::onInitialize()
{
    auto& settings = _context.settings();
    auto& documents = _context.documents();
    const auto addSubscription = [this](
                                     Subscription subscription) { _subscriptions.push_back(std::move(subscription)); };
    _presentation.lastBackground = PageBackground::ofNewDocuments(settings);

    addSubscription(_modal->current().changed.subscribe([this](const auto&...) { notify({"dialogVM"}); }));
    addSubscription(settings.displayPageIndicator.changed.subscribe(
        [this](const auto&...) { notify({"isPageIndicatorEnabled"}); }));
    addSubscription(settings.favouritesToolboxSide.attachAndNotify(
        [this](const auto&...) { updateFavouritesVisibility(areFavouritesVisible()); }));
    const auto onRecentFilesChanged = [this](const auto& change) {
        if (change.action == CollectionAction::Add && _context.settings().isRecentFilesDisabled.value())
            clearRecentFiles().forget();
    };
    addSubscription(_context.files().recentFiles().changed.subscribe(onRecentFilesChanged));
    addSubscription(
        documents.tabbedDocs().changed.subscribe([this](const auto& change) { onTabbedDocsChanged(change); }));
    addSubscription(
        documents.selectedContextDoc().changed.subscribe([this](const auto&...) { showSelectedDocument().forget(); }));
    // Does not call addDocs() of the menu, because the menu reads the list of documents itself when it is activated.
    subscribeToTabs(documents.tabbedDocs().items());
    co_await showSelectedDocument();
}

Task<> WorkspaceViewModel::onActivate()
{
    openWaitingFiles().forget(); // not awaited, because a question about a file may stay open for hours
    return completedTask();
}

// Stores everything, so that the program can end after this. Fails if something could not be stored.
Task<> WorkspaceViewModel::onDeactivate()
{
    co_await endDialogs();
    const auto documents = _context.documents().tabbedDocs().items();
    for (const Document& document : documents)
        co_await whileIs(document->savingState, LoadingState::Loading);
    co_await _context.suspend();
}

// Closes messages, because a save may be waiting for an answer. Submits a note that is being typed, so that it is
// stored with its document.
Task<> WorkspaceViewModel::endDialogs()
{
    while (const auto dialog = _modal->current().value()) {
        const auto note = std::dynamic_pointer_cast<TextEntryViewModel>(dialog);
        if (note && note->commandSubmit.isEnabled())
            note->commandSubmit.execute();
        else if (std::dynamic_pointer_cast<MessageViewModel>(dialog))
            cancelDialog();
        else
            co_return;
        co_await whileIs(_modal->current(), dialog);
    }
}

Task<> WorkspaceViewModel::onDispose()
{
    _subscriptions.clear();
    _documentSubscriptions.clear();
    _tabSubscriptions.clear();
    if (_docBuilder)
        co_await _docBuilder->disposeAsync();
}

// Displaying the selected document, and its commands

// Shows the selected document. If other documents are selected in quick succession, only the last one is shown.
Task<> WorkspaceViewModel::showSelectedDocument()
{
    const auto self = sharedFrom(this);
    const auto lock = co_await _documentLocker.lock();
    const Document document = _context.documents().selectedContextDoc().value();
    const auto old = documentVM();
    if (isDisposed() || document == (old ? old->contextDoc() : nullptr))
        co_return;
    std::shared_ptr<DocVM> next;
    if (document)
        next = co_await DocVM::create(_presentation, document, *this);
    while (old && isInStroke(*old->contextDoc())) // waits for the end of a stroke on the old page
        co_await delay(10ms);
    if (document != _context.documents().selectedContextDoc().value())
        co_return; // another document was selected meanwhile, which the next call shows
    setDocumentVM(next);
    _protractorVM->setDocAvailability(next != nullptr);
    onDocumentChanged();
    if (old) {
        old->setIsSelected(false);
        co_await old->disposeAsync(); // last, because it writes to the disk
    }
}

void WorkspaceViewModel::onDocumentChanged()
{
    _documentSubscriptions.clear();
    if (const auto pages = std::exchange(_pageManager, nullptr)) {
        if (overlayVM() == pages)
            setOverlayVM(nullptr);
        pages->disposeAsync().forget();
    }
    const auto notifyPageCount = [this](const auto&...) { notify({"pageCount", "isPageIndicatorEnabled"}); };
    notifyPageCount();
    menuVM()->refreshSelectedDoc();
    enableSave();
    const auto shown = documentVM();
    if (!shown) {
        setDocTitle({});
        pageChanged(0, /*canMovePageBack=*/false, /*canMovePageForward=*/false);
        return showWorkspace();
    }
    shown->setIsSelected(true);
    const auto& document = *shown->contextDoc();
    _documentSubscriptions.push_back(document.pageCount.changed.subscribe(notifyPageCount));
    const auto updateTitle = [this](ContextDoc*, const QString&, const QString& name) { setDocTitle(name); };
    _documentSubscriptions.push_back(document.sourceName.attachAndNotify(updateTitle));
    shown->reportNavigationState();
    scaleChanged(shown->scale());
    applyFavouritesSetting();
    showWorkspace();
}

void WorkspaceViewModel::pageChanged(int page, bool canMovePageBack, bool canMovePageForward)
{
    commandPageHistoryBack.setIsEnabled(canMovePageBack);
    commandPageHistoryForward.setIsEnabled(canMovePageForward);
    setCurrentPage(page);
    if (_pageManager)
        _pageManager->focusOnPage(page);
}

void WorkspaceViewModel::scaleChanged(double scale)
{
    if (std::abs(scale - viewerScale()) <= 0.001)
        return;
    setViewerScale(scale);
    setZoomLevelLabel(QStringLiteral("%1 %").arg(std::lround(scale * 100 / zoomPrettifierFactor)));
}

void WorkspaceViewModel::shareRequested()
{
    const Document document = documentVM()->contextDoc();
    const auto work = [this, document] { return _context.documents().share(document); };
    runReportingErrors(_context, *this, QStringLiteral("Unable to share"), work).forget();
}

Task<> WorkspaceViewModel::print()
{
    const auto self = sharedFrom(this);
    const Document document = documentVM()->contextDoc();
    const auto question = makeShared<PrintAdvancedVM>();
    co_await _modal->enqueue(question);
    co_await _context.documents().print(document, question->isAnnotatedPagesOnly());
    _context.analytics().trackEvent(AnalyticsCategory::Document, QStringLiteral("Print Document"));
}

void WorkspaceViewModel::forward(DelegateCommand<> DocVM::* command)
{
    if (const auto shown = documentVM())
        ((*shown).*command).execute();
}

void WorkspaceViewModel::saveAs()
{
    if (const auto shown = documentVM())
        shown->commandSaveAs.execute({});
}

void WorkspaceViewModel::setZoom(int percentage)
{
    if (const auto shown = documentVM())
        shown->commandSetZoom.execute(static_cast<int>(percentage * zoomPrettifierFactor));
}

void WorkspaceViewModel::zoomToFit(PageFitMode mode)
{
    if (const auto shown = documentVM())
        shown->zoomToFit(mode);
}

bool WorkspaceViewModel::isPageIndicatorEnabled() const
{
    return getPageCount() > 0 && _context.settings().displayPageIndicator.value();
}

void WorkspaceViewModel::changePage(int pageNumber)
{
    if (const auto shown = documentVM())
        shown->changePageWithHistory(pageNumber);
}

std::shared_ptr<IViewModel> WorkspaceViewModel::getPageManagerVM()
{
    if (!_pageManager && documentVM())
        _pageManager = makeShared<PageManagerVM>(_presentation, documentVM()->contextDoc(), *this);
    return _pageManager;
}

// Tabs of the open documents

void WorkspaceViewModel::onTabbedDocsChanged(const CollectionChange<Document>& change)
{
    if (change.action == CollectionAction::Add) {
        subscribeToTabs(change.newItems);
        menuVM()->addDocs(idsOf(change.newItems));
    } else if (change.action != CollectionAction::Move)
        removeTabs(change.oldItems);
}

void WorkspaceViewModel::subscribeToTabs(const std::vector<Document>& documents)
{
    for (const Document& document : documents) {
        const QUuid id = document->docId;
        auto& subscriptions = _tabSubscriptions[id];
        subscriptions.push_back(
            document->sourceName.changed.subscribe([this, id](const auto&...) { menuVM()->notifyDocNameChanged(id); }));
        const auto onChanged = [this, id](ContextDoc*, bool, bool hasChanges) {
            menuVM()->setDocHasUnsavedChanges(id, hasChanges);
            enableSave();
        };
        subscriptions.push_back(document->hasUnsavedChanges.changed.subscribe(onChanged));
        const auto onMoved = [this, id](const auto&...) {
            menuVM()->notifyDocNameChanged(id); // the menu may also show the folder of the document
            enableSave();
        };
        subscriptions.push_back(document->sourcePath.changed.subscribe(onMoved));
        const auto onLoaded = [this, id](ContextDoc*, DocLoadingState, DocLoadingState state) {
            if (state == DocLoadingState::Opened) // a protected document had no thumbnail before
                menuVM()->refreshFirstPage(id);
        };
        subscriptions.push_back(document->loadingState.changed.subscribe(onLoaded));
        subscriptions.push_back(
            document->docStructureChanged.subscribe([this, id](const auto&) { menuVM()->refreshFirstPage(id); }));
        const auto onPagesChanged = [this, id](const ReadOnlySet<quint32>& pages) {
            if (pages.contains(1))
                menuVM()->refreshFirstPage(id);
        };
        subscriptions.push_back(document->pageAppearanceChanged.subscribe(onPagesChanged));
    }
    countTabs();
}

void WorkspaceViewModel::removeTabs(const std::vector<Document>& documents)
{
    for (const Document& document : documents)
        _tabSubscriptions.erase(document->docId);
    menuVM()->removeDocs(idsOf(documents));
    countTabs();
}

void WorkspaceViewModel::countTabs()
{
    menuVM()->setDocCount(getDocCount());
    commandCloseAllDocuments.setIsEnabled(getDocCount() > 0);
}

void WorkspaceViewModel::enableSave()
{
    const auto document = documentVM() ? documentVM()->contextDoc() : nullptr;
    menuVM()->commandSave.setIsEnabled(document && (document->hasUnsavedChanges.value() || document->isTemporary()));
}

WorkspaceViewModel::Document WorkspaceViewModel::findDocument(QUuid docId) const
{
    const auto& tabs = _context.documents().tabbedDocs();
    const auto found = std::ranges::find(tabs, docId, &ContextDoc::docId);
    return found == tabs.end() ? nullptr : *found;
}

std::vector<QUuid> WorkspaceViewModel::getDocIds() const
{
    return idsOf(_context.documents().tabbedDocs().items());
}

QString WorkspaceViewModel::getDocName(QUuid docId) const
{
    const auto document = findDocument(docId);
    return document ? document->sourceName.value() : QString();
}

QString WorkspaceViewModel::getDocFolder(QUuid docId) const
{
    const auto document = findDocument(docId);
    if (!document)
        return {};
    QStringList pathsWithSameName;
    for (const Document& other : _context.documents().tabbedDocs())
        if (other != document && other->sourceName.value() == document->sourceName.value())
            pathsWithSameName << other->sourcePath.value();
    return pathsWithSameName.isEmpty() ? QString()
                                       : distinguishingFolder(document->sourcePath.value(), pathsWithSameName);
}

bool WorkspaceViewModel::hasUnsavedChanges(QUuid docId) const
{
    const auto document = findDocument(docId);
    return document && document->hasUnsavedChanges.value();
}

Task<QByteArray> WorkspaceViewModel::getDocThumb(QUuid docId, quint32 width, quint32 height, std::stop_token token)
{
    const auto document = findDocument(docId);
    if (!document)
        co_return QByteArray();
    co_return co_await document->thumbCache()->getThumb(1, width, height, std::move(token));
}

Task<> WorkspaceViewModel::selectDoc(QUuid docId)
{
    const auto work = [this, docId]() -> Task<> { co_await _context.documents().selectDocument(docId); };
    co_await runReportingErrors(_context, *this, QStringLiteral("Unable to show the document"), work);
}

Task<> WorkspaceViewModel::closeDoc(QUuid docId)
{
    const auto document = findDocument(docId);
    if (!document)
        co_return;
    const auto work = [this, document]() -> Task<> { co_await _context.documents().removeContextDoc(document); };
    co_await runReportingErrors(_context, *this, QStringLiteral("Unable to close"), work);
}

Task<> WorkspaceViewModel::closeAllDocuments()
{
    const auto work = [this]() -> Task<> { co_await _context.documents().removeAllContextDocs(); };
    co_await runReportingErrors(_context, *this, QStringLiteral("Unable to close"), work);
}

// Opening files

Task<> WorkspaceViewModel::openFiles(Files files)
{
    if (isActive())
        return open(std::move(files));
    return _startupQueue.emplace_back(std::move(files)).opened.task();
}

Task<> WorkspaceViewModel::openWaitingFiles()
{
    const auto self = sharedFrom(this);
    if (std::exchange(_isOpeningWaitingFiles, true))
        co_return;
    for (; !_startupQueue.empty(); _startupQueue.pop_front()) {
        const WaitingFiles next = _startupQueue.front();
        try {
            co_await open(next.files);
            next.opened.complete();
        } catch (...) {
            next.opened.fail(std::current_exception());
        }
    }
    _isOpeningWaitingFiles = false;
    if (!documentVM() && !overlayVM())
        showWorkspace();
}

// Opens files one after the other. If the user cancels one of them, the rest is not opened.
Task<> WorkspaceViewModel::open(Files files, bool asCopies)
{
    const auto self = sharedFrom(this);
    auto status = ContextResponseType::Successful;
    for (const auto& file : files) {
        const auto work = [&]() -> Task<> {
            status = (co_await _context.files().open(file, asCopies)).status;
            if (asCopies || !isAny(status, {ContextResponseType::Successful, ContextResponseType::AlreadyExists}))
                co_return;
            showWorkspace(); // another screen may cover the document
            commandShowTabbedDocuments.execute();
        };
        co_await runReportingErrors(
            _context, *this, QStringLiteral("Quillmark cannot open “%1”").arg(file->name), work);
        if (status == ContextResponseType::Canceled)
            co_return;
    }
}

Task<> WorkspaceViewModel::openReadOnly(QStringList paths)
{
    Files files;
    for (const QString& path : paths)
        files.push_back(UserFile::create(_presentation.fileAt(path)));
    return open(std::move(files), true);
}

Task<> WorkspaceViewModel::openFilesBrowser()
{
    const auto self = sharedFrom(this);
    const auto work = [this]() -> Task<> {
        const auto response =
            co_await _context.files().openViaFileBrowser(false, AcceptedFiles::DocumentAndImageFileTypes);
        onFileOpened(_presentation, response.status, FileOpenMethod::Desktop);
    };
    co_await runReportingErrors(_context, *this, QStringLiteral("Quillmark cannot open the file"), work);
}

// Clears the list of recent files for users who have disabled it. Pinned files stay in the list, because their desktop
// shortcuts need it to find the files.
Task<> WorkspaceViewModel::clearRecentFiles()
{
    const auto self = sharedFrom(this);
    const auto recentFiles = _context.files().recentFiles().items();
    for (const auto& file : recentFiles)
        if (!co_await _context.files().isPinned(file))
            co_await _context.files().removeRecent(file);
}

// The strip of favorite tools

void WorkspaceViewModel::updateFavouritesVisibility(bool isVisible)
{
    using enum FavouriteToolsVisibility;
    const bool isLeft = _context.settings().favouritesToolboxSide.value() == FavouritesToolBoxSide::Left;
    if (isLeft)
        favouritesVisibility.set(isVisible ? LeftVisible : LeftHidden);
    else
        favouritesVisibility.set(isVisible ? RightVisible : RightHidden);
}

void WorkspaceViewModel::toggleFavourites(bool isVisible)
{
    if (documentVM())
        _context.settings().enableFavoritesToolbox.set(isVisible);
    updateFavouritesVisibility(isVisible);
}

void WorkspaceViewModel::applyFavouritesSetting()
{
    using enum FavouritesToolBoxState;
    const auto& settings = _context.settings();
    const auto state = settings.favouritesToolboxState.value();
    toggleFavourites(state == OpenByDefault || (state == RememberState && settings.enableFavoritesToolbox.value()));
}

// Showing other screens

void WorkspaceViewModel::showExplorer()
{
    if (!_explorer)
        _explorer = makeShared<ExplorerViewModel>(_presentation);
    setOverlayVM(_explorer);
}

void WorkspaceViewModel::showPageManager()
{
    if (getPageManagerVM())
        setOverlayVM(_pageManager);
}

void WorkspaceViewModel::showSettings()
{
    if (!_settings)
        _settings = makeShared<SettingsViewModel>(_presentation);
    setOverlayVM(_settings);
}

void WorkspaceViewModel::showDocBuilder()
{
    if (!_docBuilder)
        _docBuilder = makeShared<DocBuilderVM>(_presentation);
    setOverlayVM(_docBuilder);
    withLoggedFailure(_docBuilder->refresh()).forget(); // commandBuildDocument tries again, and shows errors
}

Task<> WorkspaceViewModel::openSelectedDocInDocBuilder()
{
    const auto shown = documentVM();
    if (!shown)
        co_return;
    const auto work = [this, document = shown->contextDoc()]() -> Task<> {
        co_await _modal->enqueue(makeShared<MergePromptFormVM>());
        const auto file = (co_await _context.documents().cloneDocScratchToTempFile(document)).result;
        // Deletes the copy after the document builder has opened it. Later changes are read from the tab.
        const ScopedRelease removal([file] { withLoggedFailure(file->remove(true)).forget(); });
        showDocBuilder();
        if (co_await _docBuilder->confirmDiscard())
            co_await _docBuilder->addCopy(file, document);
    };
    co_await runCommand(
        _context, *this, commandOpenSelectedDocInDocBuilder, QStringLiteral("Unable to merge the document"), work);
}

void WorkspaceViewModel::showHelp()
{
    _context.navigation().navigate(_presentation.deployment.help).forget();
}

void WorkspaceViewModel::showWalkthrough()
{
    setOverlayVM(makeShared<WalkthroughViewModel>(_presentation));
}

// Closes other screens. Without an open document, shows the landing screen, unless files are about to be opened.
void WorkspaceViewModel::showWorkspace()
{
    if (getDocCount() > 0 || !_startupQueue.empty())
        setOverlayVM(nullptr);
    else if (!std::dynamic_pointer_cast<LandingViewModel>(overlayVM()))
        setOverlayVM(makeShared<LandingViewModel>(_presentation));
    if (getDocCount() > 0 && !documentVM()) // no document is selected, so the user has to choose one
        showTabbedDocuments();
}

void WorkspaceViewModel::toggleMainMenuPinned()
{
    auto& isPinned = _context.settings().isMainMenuPinned;
    isPinned.set(!isPinned.value());
}

ObservableCollectionBase* WorkspaceViewModel::runningOperations() const
{
    return &_context.notifications().runningOperations;
}

void WorkspaceViewModel::cancelDialog()
{
    if (auto* const dialog = dynamic_cast<DialogViewModelBase*>(dialogVM()))
        dialog->commandCancel.execute();
}
