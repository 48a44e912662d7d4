#pragma once

#include <context/documents/IDocuments.h>
#include <context/tools/Tool.h>
#include <document/DocumentExtensions.h>
#include <document/PageDestination.h>
#include <framework/AsyncCapacitor.h>
#include <presentation/document/DocClipboard.h>
#include <presentation/document/DocState.h>
#include <presentation/document/IDocVMAppDelegate.h>
#include <presentation/document/PageNavigationHistory.h>
#include <presentation/document/SelectionDelegates.h>
#include <presentation/document/SelectionMenuVM.h>
#include <presentation/navigation/BookmarksViewModel.h>
#include <presentation/navigation/DocNavigationVM.h>
#include <presentation/navigation/DocumentSearchViewModel.h>
#include <presentation/navigation/MarkupHistoryViewModel.h>
#include <presentation/pages/DeletePageOptionsViewModel.h>
#include <presentation/pages/InsertPageOptionsViewModel.h>
#include <presentation/pages/RotatePageOptionsViewModel.h>
#include <presentation/Presentation.h>

// View model of an open document, for its view and its panels: page, zoom and layout, the selection, and all commands
// of the document. The workspace creates it for the selected tab, and disposes it after another tab was selected.
//
// The document itself belongs to the documents controller, and outlives this view model. The view settings are stored
// in "ViewSettings.json", in the folder of the document's working copy.
class DocVM : public ViewModelPartBase,
              public IEditAnnotsVMDelegate,
              public ISelectionMenuVMDelegate,
              public IInsertPageOptionsVMDelegate,
              public IRotatePageOptionsVMDelegate,
              public IDeletePageOptionsVMDelegate,
              public IBookmarksDelegate,
              public IMarkupHistoryVMDelegate,
              public IDocSearchVMDelegate,
              private IPageNavigationHistoryDelegate {
    Q_OBJECT
    VIEW_MODEL(Document)

    // For the view of the document. The `trigger…` properties are requests to the view: their signals are also emitted
    // if the value is the same as before.
    Q_PROPERTY(QVariant contextDoc READ contextDocInQml CONSTANT)
    Q_PROPERTY(DocLoadingStates::DocLoadingState loadingState READ loadingState NOTIFY loadingStateChanged)
    Q_PROPERTY(LoadingStates::LoadingState savingState READ savingState NOTIFY savingStateChanged)
    PROPERTY(bool, isPasswordOk, setIsPasswordOk, true)
    Q_PROPERTY(Range<double> scaleRange READ scaleRange CONSTANT)
    Q_PROPERTY(double scale READ scale WRITE setScale NOTIFY scaleChanged)
    Q_PROPERTY(int currentPage READ currentPage WRITE changePage NOTIFY currentPageChanged)
    Q_PROPERTY(DocLayoutModes::DocLayoutMode docLayoutMode READ docLayoutMode WRITE setDocLayoutMode NOTIFY
            docLayoutModeChanged)
    Q_PROPERTY(PageFitModes::PageFitMode pageFitMode READ pageFitMode WRITE setPageFitMode NOTIFY pageFitModeChanged)
    LIST(std::shared_ptr<IPdfElement>, selectedElements)
    LIST(std::shared_ptr<const TextSelectionArgs>, selectedText)
    Q_PROPERTY(Tool* tool READ tool NOTIFY toolChanged)
    Q_PROPERTY(
        PageFitModes::PageFitMode triggerZoomToFitMode READ triggerZoomToFitMode NOTIFY triggerZoomToFitModeChanged)
    Q_PROPERTY(PageDestination triggerPageNavigation READ triggerPageNavigation NOTIFY triggerPageNavigationChanged)
    Q_PROPERTY(Point2D scrollOffset READ scrollOffset WRITE setScrollOffset NOTIFY scrollOffsetChanged)
    Q_PROPERTY(
        bool includeAnnotations READ includeAnnotations WRITE setIncludeAnnotations NOTIFY includeAnnotationsChanged)
    Q_PROPERTY(PageOverlayModes::PageOverlayMode selectedOverlayMode READ selectedOverlayMode WRITE
            setSelectedOverlayMode NOTIFY selectedOverlayModeChanged)
    SELECTION(PageOverlayMode, overlayModes) // options for `selectedOverlayMode`, with their names
    Q_PROPERTY(QString password READ password WRITE setPassword NOTIFY passwordChanged)
    Q_PROPERTY(bool isNightMode READ isNightMode WRITE setIsNightMode NOTIFY isNightModeChanged)
    SETTING(highlightForms)
    SETTING(useTouchToAnnotate)
    SETTING(animatePageTransitions)
    SETTING(doubleTapAction)
    COMMAND(commandZoomIn, [this] { setScale(scaleRange().fitIn(_scale * zoomStep)); })
    COMMAND(commandZoomOut, [this] { setScale(std::min(_scale, scaleRange().fitIn(_scale / zoomStep))); })
    COMMAND_WITH(int, commandSetZoom, [this](int percentage) { setScale(scaleRange().fitIn(percentage / 100.0)); })
    COMMAND(commandZoomReset, [this] { setScale(1); })
    COMMAND(commandPreviousPage, [this] { turnPages(-1); })
    COMMAND(commandNextPage, [this] { turnPages(1); })
    COMMAND(commandPageHome, [this] { showBeginningOf(1); })
    COMMAND(commandPageEnd, [this] { changePage(getPageCount()); })
    COMMAND(commandScrollDown, [this] { setScrollOffset(_scrollOffset + Point2D(0, 20)); })
    COMMAND(commandScrollUp, [this] { setScrollOffset(_scrollOffset - Point2D(0, 20)); })

    // For the panel that selects the layout and the fit mode.
    SETTING(defaultDocLayoutMode)
    SETTING(defaultPageViewMode)
    Q_PROPERTY(bool isContinuousMode READ isContinuousMode WRITE setIsContinuousMode NOTIFY isContinuousModeChanged)
    Q_PROPERTY(bool isSinglePage READ isSinglePage WRITE setIsSinglePage NOTIFY isSinglePageChanged)
    Q_PROPERTY(bool isDoublePage READ isDoublePage WRITE setIsDoublePage NOTIFY isDoublePageChanged)
    Q_PROPERTY(bool isCoverPage READ isCoverPage WRITE setIsCoverPage NOTIFY isCoverPageChanged)
    Q_PROPERTY(bool isFitToPage READ isFitToPage WRITE setIsFitToPage NOTIFY isFitToPageChanged)
    Q_PROPERTY(bool isFitToWidth READ isFitToWidth WRITE setIsFitToWidth NOTIFY isFitToWidthChanged)
    Q_PROPERTY(bool isFitToHeight READ isFitToHeight WRITE setIsFitToHeight NOTIFY isFitToHeightChanged)
    Q_PROPERTY(QString defaultView READ defaultView NOTIFY defaultViewChanged) // names of the default layout and fit
    COMMAND(commandSaveViewAndLayout, [this] { saveViewAndLayout(); })
    COMMAND(commandResetViewAndLayout, [this] { resetViewAndLayout(); })

    // For the panel with information about the file.
    Q_PROPERTY(QString path READ path NOTIFY pathChanged)
    Q_PROPERTY(QString fileFolder READ fileFolder NOTIFY fileFolderChanged)
    Q_PROPERTY(quint64 fileSize READ fileSize NOTIFY fileSizeChanged) // bytes
    Q_PROPERTY(QString fileSizeText READ fileSizeText NOTIFY fileSizeTextChanged)
    Q_PROPERTY(int pageCount READ getPageCount NOTIFY pageCountChanged)
    Q_PROPERTY(QString documentTitle READ documentTitle NOTIFY documentTitleChanged)
    Q_PROPERTY(QString docAuthor READ docAuthor NOTIFY docAuthorChanged)
    Q_PROPERTY(QDateTime dateCreated READ dateCreated NOTIFY dateCreatedChanged)
    Q_PROPERTY(QDateTime dateModified READ dateModified NOTIFY dateModifiedChanged)
    Q_PROPERTY(QString dateCreatedText READ dateCreatedText NOTIFY dateCreatedTextChanged) // empty when unknown
    Q_PROPERTY(QString dateModifiedText READ dateModifiedText NOTIFY dateModifiedTextChanged)
    Q_PROPERTY(bool isPasswordProtected READ isPasswordProtected NOTIFY isPasswordProtectedChanged)
    Q_PROPERTY(QString name READ name NOTIFY nameChanged)
    Q_PROPERTY(bool hasUnsavedChanges READ hasUnsavedChanges NOTIFY hasUnsavedChangesChanged)
    Q_PROPERTY(bool hasOptions READ hasOptions NOTIFY hasOptionsChanged) // true once the document is open

    DEPENDENT_PROPERTY(SelectionMenuVM, selectionMenuVM, setSelectionMenuVM)

    // Forms for inserting, rotating and deleting pages.
    DEPENDENT_PROPERTY(InsertPageOptionsViewModel, manipulationInsertViewModel, setManipulationInsertViewModel)
    DEPENDENT_PROPERTY(RotatePageOptionsViewModel, manipulationRotateViewModel, setManipulationRotateViewModel)
    DEPENDENT_PROPERTY(DeletePageOptionsViewModel, manipulationDeleteViewModel, setManipulationDeleteViewModel)

    // The panel with bookmarks, list of markup and text search. It is active while it is visible.
    OBJECT_PROPERTY(DocNavigationVM, navigationTools, setNavigationTools)

    COMMAND(commandUndo, [this] { undo().forget(); })
    COMMAND(commandRedo, [this] { redo().forget(); })
    COMMAND(commandSave, [this] { save().forget(); })
    COMMAND(
        commandSaveAndClose, [this] { run(commandSaveAndClose, "Unable to save", [this] { return saveAndClose(); }); })
    COMMAND_WITH(SaveAsOptions, commandSaveAs, [this](const SaveAsOptions& options) { saveAs(options); })
    COMMAND(commandPrint, [this] { run(commandPrint, "Unable to print", [this] { return _appDelegate.print(); }); })
    COMMAND(commandShare, [this] { share(); })
    COMMAND(commandUnlock, [this] { unlock().forget(); }, false) // enabled while there is a password to try
    COMMAND(commandClose, [this] { run(commandClose, "Unable to close", [this] { return close(); }); })
    COMMAND(commandClearAnnotations,
        [this] { run(commandClearAnnotations, "Unable to clear annotations", [this] { return clearAnnotations(); }); })
    COMMAND(commandFlattenAnnotations,
        [this] { run(commandFlattenAnnotations, "Flattening failed", [this] { return flattenAnnotations(); }); })
    COMMAND(commandImportXfdf,
        [this] { run(commandImportXfdf, "Unable to import annotations", [this] { return importXfdf(); }); })
    COMMAND(commandExportXfdf,
        [this] { run(commandExportXfdf, "Unable to export annotations", [this] { return exportXfdf(); }); })
    COMMAND(commandInsertImageFromFile, [this] {
        run(commandInsertImageFromFile, "Unable to insert the picture", [this] { return _clipboard.insertFromFile(); });
    })
    COMMAND(commandInsertImageFromCamera, [this] {
        run(commandInsertImageFromCamera, "Unable to insert the picture",
            [this] { return _clipboard.insertFromCamera(); });
    })

    // Pastes from the system clipboard, or else the annotations that were copied in this program.
    COMMAND(commandPasteCopiedElements, [this] { _clipboard.paste().forget(); })
    COMMAND(commandDeleteSelectedElements, [this] { deleteSelectedReportingErrors().forget(); })
    COMMAND(commandSelectText, [this] { selectText().forget(); }) // selects all text of the current page
    COMMAND(commandClearClipboard, [this] { _clipboard.clear(); })

public:
    // Restores the view settings that are stored for the document, or else applies the user's defaults.
    static Task<std::shared_ptr<DocVM>> create(
        Presentation& presentation, std::shared_ptr<ContextDoc> document, IDocVMAppDelegate& appDelegate);

    Presentation& presentation() const { return _presentation; }
    const std::shared_ptr<ContextDoc>& contextDoc() const override { return _docDelegate->getContextDoc(); }
    DocLoadingState loadingState() const { return contextDoc()->loadingState.value(); }
    LoadingState savingState() const { return contextDoc()->savingState.value(); }
    static Range<double> scaleRange() { return {0.25, 25}; }
    double scale() const { return _scale; }
    void setScale(double scale);
    bool isFitted() const { return _isFitted; } // `scale` follows from `pageFitMode`, not from a zoom by the user
    void setIsFitted(bool isFitted);
    int currentPage() const { return _currentPage; } // page number, starting at 1
    void changePage(int page);
    void showBeginningOf(int page); // goes to the top of the page, even if it is the current one
    // These two add the current position to the navigation history, so that the user can go back.
    void changePageWithHistory(int toPage);
    void jumpTo(const PageDestination& destination);
    // Reports the current page to the workspace, and whether the user can go back and forward.
    void reportNavigationState();
    void undoPageNavigation() { moveInHistory(&PageNavigationHistory::undoChange); }
    void redoPageNavigation() { moveInHistory(&PageNavigationHistory::redoChange); }
    DocLayoutMode docLayoutMode() const { return _docLayoutMode; }
    void setDocLayoutMode(DocLayoutMode mode);
    PageFitMode pageFitMode() const { return _pageFitMode; }
    void setPageFitMode(PageFitMode mode);
    Tool* tool() const; // the selected tool
    PageFitMode triggerZoomToFitMode() const { return _triggerZoomToFitMode; }
    void zoomToFit(PageFitMode mode);
    const PageDestination& triggerPageNavigation() const { return _triggerPageNavigation; }
    void goTo(const PageDestination& destination);
    const Point2D& scrollOffset() const { return _scrollOffset; }
    void setScrollOffset(const Point2D& offset);
    bool includeAnnotations() const { return _includeAnnotations; }
    void setIncludeAnnotations(bool include);
    PageOverlayMode selectedOverlayMode() const { return overlayModes.value(); }
    void setSelectedOverlayMode(PageOverlayMode mode);
    const QString& password() const { return _password; }
    void setPassword(const QString& password);
    bool isNightMode() const { return _isNightMode; }
    void setIsNightMode(bool isNightMode);

    bool isContinuousMode() const { return ::isContinuous(_docLayoutMode); }
    bool isSinglePage() const { return ::isSinglePage(_docLayoutMode); }
    bool isDoublePage() const { return ::isDoublePage(_docLayoutMode); }
    bool isCoverPage() const { return ::isCoverPage(_docLayoutMode); }
    bool isFitToPage() const { return _pageFitMode == PageFitMode::FitPage; }
    bool isFitToWidth() const { return _pageFitMode == PageFitMode::FitWidth; }
    bool isFitToHeight() const { return _pageFitMode == PageFitMode::FitHeight; }
    // Only the continuous mode can be turned off. The other setters ignore false, because a layout or fit ends when
    // another one is selected.
    void setIsContinuousMode(bool isContinuous);
    void setIsSinglePage(bool isSingle) { setDocLayoutMode(isSingle ? asSinglePage(_docLayoutMode) : _docLayoutMode); }
    void setIsDoublePage(bool isDouble) { setDocLayoutMode(isDouble ? asDoublePage(_docLayoutMode) : _docLayoutMode); }
    void setIsCoverPage(bool isCover) { setDocLayoutMode(isCover ? asCoverPage(_docLayoutMode) : _docLayoutMode); }
    void setIsFitToPage(bool isFit) { applyPageFit(isFit, PageFitMode::FitPage); }
    void setIsFitToWidth(bool isFit) { applyPageFit(isFit, PageFitMode::FitWidth); }
    void setIsFitToHeight(bool isFit) { applyPageFit(isFit, PageFitMode::FitHeight); }

    QString path() const { return contextDoc()->sourcePath.value(); }
    QString fileFolder() const; // empty if the document was not saved to a file yet
    quint64 fileSize() const { return contextDoc()->fileSize.value(); }
    QString documentTitle() const { return contextDoc()->title.value(); }
    QString docAuthor() const { return contextDoc()->isReady() ? contextDoc()->author() : QString(); }
    QDateTime dateCreated() const { return contextDoc()->dateCreated.value(); }
    QDateTime dateModified() const { return contextDoc()->dateModified.value(); }
    QString fileSizeText() const;
    QString dateCreatedText() const;
    QString dateModifiedText() const;
    QString defaultView() const;
    bool isPasswordProtected() const { return contextDoc()->isPasswordProtected(); }
    QString name() const override { return contextDoc()->sourceName.value(); }
    bool hasUnsavedChanges() const { return contextDoc()->hasUnsavedChanges.value(); }
    bool hasOptions() const;

    void addSelectedElementsToCopyBuffer() { _clipboard.copy(); }
    void cutSelectedElements() { _clipboard.cut(); }
    Task<> deleteSelectedElements();
    void select(IEditAnnotsVMDelegate::Elements elements); // replaces the selection
    std::shared_ptr<IPdfPage> targetPage() const; // page for pasted and inserted content; null without pages

    // Returns an encoded image of the first page.
    Task<QByteArray> createThumbnail(quint32 width, quint32 height, std::stop_token token = {}) const;
    // Writes the view settings to the disk if they have changed.
    Task<> saveCachedViewSettings();

    // Implementation of the delegate interfaces, through which the panels access the document.
    IAnalytics& getAnalytics() const override { return _context.analytics(); }
    std::shared_ptr<DataEditor> getDataEditor() const override { return _docDelegate->getDataEditor(); }
    IEditAnnotsVMDelegate::Elements getSelectedElements() const override { return selectedElements.items(); }
    std::vector<std::shared_ptr<const TextSelectionArgs>> getSelectedText() const override
    {
        return selectedText.items();
    }
    void selectElements(ISelectionMenuVMDelegate::Elements newElements) override;
    Task<> deleteSelectedAnnots() override { return deleteSelectedElements(); }
    void copySelectedAnnots() override { addSelectedElementsToCopyBuffer(); }
    void clearElementSelection() override { selectedElements.clear(); }
    void clearTextSelection() override { selectedText.clear(); }
    int getCurrentPage() const override { return _currentPage; }
    int getPageCount() const override { return static_cast<int>(contextDoc()->pageCount.value()); }
    std::shared_ptr<IPdfPage> getPage(int pageNumber) const override;
    const std::vector<ColorOption>& getColorOptions() const override { return IMain::colorOptions(); }
    const std::vector<PaperSize>& getPaperSizes() const override { return IMain::pageSizes(); }
    PageBackground& lastBackground() const override { return _presentation.lastBackground; }
    void showNewPage(int pageNumber) override { changePageWithHistory(pageNumber); }
    Task<> deletePages(std::vector<quint32> pages) override;
    Task<bool> notificationsConfirm(QString title, QString message) override;
    Task<> modalEnqueue(std::shared_ptr<IDialogOperation> operation) override;
    void gotoBookmark(Bookmark bookmark) override;
    Task<Bookmark> addBookmark(std::shared_ptr<DataBookmark> data) override;
    Task<> updateBookmark(Bookmark bookmark, std::shared_ptr<DataBookmark> data) override;
    Task<> deleteBookmark(Bookmark bookmark) override;
    Task<std::vector<BookmarkBranch>> readOutline() override;
    Task<MarkupHistoryData> getMarkupHistory(MarkupHistoryFilters filters, std::stop_token token) override;
    Task<> searchText(QString pattern, bool isCaseSensitive, bool matchWord,
        std::function<void(const DocumentSearchResult&)> found, std::stop_token token) override;
    void showRegion(const std::shared_ptr<IPdfPage>& page, const Rectangle2D& region) override;
    Subscription highlightLines(const std::shared_ptr<IPdfPage>& page, const std::vector<Rectangle2D>& lines) override;

    Q_SIGNAL void loadingStateChanged();
    Q_SIGNAL void savingStateChanged();
    Q_SIGNAL void scaleChanged();
    Q_SIGNAL void currentPageChanged();
    Q_SIGNAL void docLayoutModeChanged();
    Q_SIGNAL void pageFitModeChanged();
    Q_SIGNAL void toolChanged();
    Q_SIGNAL void triggerZoomToFitModeChanged();
    Q_SIGNAL void triggerPageNavigationChanged();
    Q_SIGNAL void scrollOffsetChanged();
    Q_SIGNAL void includeAnnotationsChanged();
    Q_SIGNAL void selectedOverlayModeChanged();
    Q_SIGNAL void passwordChanged();
    Q_SIGNAL void isNightModeChanged();
    Q_SIGNAL void isContinuousModeChanged();
    Q_SIGNAL void isSinglePageChanged();
    Q_SIGNAL void isDoublePageChanged();
    Q_SIGNAL void isCoverPageChanged();
    Q_SIGNAL void isFitToPageChanged();
    Q_SIGNAL void isFitToWidthChanged();
    Q_SIGNAL void isFitToHeightChanged();
    Q_SIGNAL void pathChanged();
    Q_SIGNAL void fileFolderChanged();
    Q_SIGNAL void fileSizeChanged();
    Q_SIGNAL void pageCountChanged();
    Q_SIGNAL void fileSizeTextChanged();
    Q_SIGNAL void dateCreatedTextChanged();
    Q_SIGNAL void dateModifiedTextChanged();
    Q_SIGNAL void defaultViewChanged();
    Q_SIGNAL void documentTitleChanged();
    Q_SIGNAL void docAuthorChanged();
    Q_SIGNAL void dateCreatedChanged();
    Q_SIGNAL void dateModifiedChanged();
    Q_SIGNAL void isPasswordProtectedChanged();
    Q_SIGNAL void nameChanged();
    Q_SIGNAL void hasUnsavedChangesChanged();
    Q_SIGNAL void hasOptionsChanged();

private:
    static constexpr double zoomStep = 1.5;

    DocVM(Presentation& presentation, std::unique_ptr<IDocVMDocDelegate> docDelegate, IDocVMAppDelegate& appDelegate);
    template <class T, class... A> friend std::shared_ptr<T> makeShared(A&&... arguments);

    Task<> onInitialize() override;
    Task<> onDeactivate() override { return saveCachedViewSettings(); }
    Task<> onDispose() override;
    // Emits the change signals of the properties `names` whenever `value` changes.
    template <class Value, class... Names> void notifyOnChange(const Value& value, Names... names);

    void createParts();
    QVariant contextDocInQml() const { return qml::toVariant(contextDoc()); }
    void trackEvent(const QString& action) const;
    void run(ICommand& command, const char* failureTitle, std::function<Task<>()> work);

    // View settings and navigation
    Task<bool> loadCachedViewSettings();
    void saveViewSettingsSoon();
    Task<> saveViewSettingsAfterDelay();
    void reportCurrentPage();
    void turnPages(int direction);
    void moveInHistory(void (PageNavigationHistory::*move)(const PageDestination&));
    PageDestination currentPosition() const;
    void addToHistory(PageDestination destination);
    void show(PageDestination destination) override;
    void onStructureChanged(const StructureChangedArgs& args);
    bool hasPage(const std::shared_ptr<IPdfPage>& page) const;
    template <class List> void deselectOnDeletedPages(List& selection);
    void applyPageFit(bool isChosen, PageFitMode mode);
    void saveViewAndLayout();
    void resetViewAndLayout();

    // Commands
    Task<> stepAndShowChange(Task<> (DataEditor::*step)());
    Task<> undo();
    Task<> redo();
    Task<> save();
    Task<> saveAndClose();
    void saveAs(SaveAsOptions options);
    void share();
    Task<> unlock();
    Task<> close();
    Task<> clearAnnotations();
    Task<> flattenAnnotations();
    Task<> importXfdf();
    Task<> exportXfdf();
    Task<> deleteSelectedReportingErrors();
    Task<> selectText();

    Presentation& _presentation;
    IAppContext& _context;
    const std::unique_ptr<IDocVMDocDelegate> _docDelegate;
    IDocVMAppDelegate& _appDelegate;
    PageNavigationHistory _pageNavigationHistory{*this, contextDoc()->pageJumps};

    double _scale = 1;
    bool _isFitted = false;
    int _currentPage = 1;
    Point2D _scrollOffset;
    DocLayoutMode _docLayoutMode = DocLayoutMode::SingleContinuous;
    PageFitMode _pageFitMode = PageFitMode::FitPage;
    bool _isNightMode = false;
    bool _includeAnnotations = true;
    PageFitMode _triggerZoomToFitMode = PageFitMode::FitPage;
    PageDestination _triggerPageNavigation;
    QString _password;
    bool _isUnlocking = false;
    std::shared_ptr<BookmarksViewModel> _bookmarksVM;
    std::shared_ptr<MarkupHistoryViewModel> _markupHistoryVM;
    std::shared_ptr<DocumentSearchViewModel> _searchVM;
    DocClipboard _clipboard{*this};
    AsyncLock _saveLock;
    bool _isSaveRequested = false;

    AsyncCapacitor _cacheThrottler{false, std::chrono::seconds(1)};
    bool _hasUnsavedViewSettings = false; // true until the latest change is written
    std::vector<Subscription> _subscriptions;
};
