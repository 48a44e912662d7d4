#pragma once

#include <presentation/builder/DocBuilderVM.h>
#include <presentation/files/ExplorerViewModel.h>
#include <presentation/menus/MainMenuVM.h>
#include <presentation/pages/PageManagerVM.h>
#include <presentation/settings/SettingsViewModel.h>
#include <presentation/workspace/FavouriteToolsViewModel.h>
#include <presentation/workspace/ProtractorViewModel.h>

#include <deque>
#include <map>

// View model of the window: the current document, the menus and screens around it, and the commands that apply to that
// document. There is one instance, as long as the program runs.
//
// The documents controller selects a document. The workspace then creates the view model of that document, and disposes
// the previous one. Deactivating the workspace stores everything, so that the program can end.
class WorkspaceViewModel : public IMain,
                           public IMainMenuDelegate,
                           public IFavouriteToolsVMDelegate,
                           public IPageManagerVmDelegate,
                           private IDocVMAppDelegate {
    Q_OBJECT
    VIEW_MODEL(Workspace)

    // The regions of the window. Each shows the view of its view model, and is empty if that is null.
    DEPENDENT_PROPERTY(DocVM, documentVM, setDocumentVM)
    DEPENDENT_PROPERTY(MainMenuVM, menuVM, setMenuVM)
    DEPENDENT_PROPERTY(FavouriteToolsViewModel, favouriteToolsVM, setFavouriteToolsVM)
    DEPENDENT_PROPERTY(ViewModelBase, overlayVM, setOverlayVM) // a screen that covers the document
    Q_PROPERTY(ViewModelBase* dialogVM READ dialogVM NOTIFY dialogVMChanged) // covers the whole window
    COMMAND(commandCancelDialog, [this] { cancelDialog(); })
    // Names of the operations for which progress is shown, such as "Copying pages".
    Q_PROPERTY(ObservableCollectionBase* runningOperations READ runningOperations CONSTANT)

    // The current document
    PROPERTY(QString, docTitle, setDocTitle)
    PROPERTY(int, currentPage, setCurrentPage) // starting at 1; 0 without a document
    PROPERTY(double, viewerScale, setViewerScale)
    PROPERTY(QString, zoomLevelLabel, setZoomLevelLabel)
    Q_PROPERTY(int pageCount READ getPageCount NOTIFY pageCountChanged)

    Q_PROPERTY(bool isPageIndicatorEnabled READ isPageIndicatorEnabled NOTIFY isPageIndicatorEnabledChanged)
    Q_PROPERTY(ObservableBase* isZoomEnabled READ isZoomEnabled CONSTANT)
    Q_PROPERTY(ObservableBase* isNavigationHistoryEnabled READ isNavigationHistoryEnabled CONSTANT)

    COMMAND(commandNextDocument, [this] { _context.documents().selectNextDoc().forget(); })
    COMMAND(commandPreviousDocument, [this] { _context.documents().selectPreviousDoc().forget(); })
    COMMAND(commandCloseDocument, [this] { forward(&DocVM::commandClose); })
    COMMAND(commandSave, [this] { forward(&DocVM::commandSave); })
    COMMAND(commandSaveAs, [this] { saveAs(); })
    COMMAND(commandPrint, [this] { forward(&DocVM::commandPrint); })
    COMMAND(commandShowShare, [this] { forward(&DocVM::commandShare); })
    COMMAND(commandUndo, [this] { undo(); })
    COMMAND(commandRedo, [this] { redo(); })
    COMMAND(commandInsertImageFromFile, [this] { insertImageFromFile(); })
    COMMAND(commandInsertImageFromCamera, [this] { insertImageFromCamera(); })

    // The displayed zoom level is half of `viewerScale`: 100 % stands for a scale of 2, at which a point of the page is
    // two pixels wide.
    COMMAND(commandZoomIn, [this] { forward(&DocVM::commandZoomIn); })
    COMMAND(commandZoomOut, [this] { forward(&DocVM::commandZoomOut); })
    COMMAND_WITH(int, commandSetZoom, [this](int percentage) { setZoom(percentage); })
    COMMAND(commandZoomToPage, [this] { zoomToFit(PageFitMode::FitPage); })
    COMMAND(commandZoomToWidth, [this] { zoomToFit(PageFitMode::FitWidth); })
    COMMAND(commandZoomToHeight, [this] { zoomToFit(PageFitMode::FitHeight); })

    // Enabled while the navigation history has an entry to go back or forward to.
    COMMAND(commandPageHistoryBack, [this] { documentVM()->undoPageNavigation(); }, false)
    COMMAND(commandPageHistoryForward, [this] { documentVM()->redoPageNavigation(); }, false)

    COMMAND(commandToggleFavourites, [this] { toggleFavourites(); })
    COMMAND(commandToggleMainMenuPinned, [this] { toggleMainMenuPinned(); })

public:
    using Files = std::vector<std::shared_ptr<UserFile>>;

    WorkspaceViewModel(PresentationServices services, IAppContext& context);

    Presentation& presentation() { return _presentation; }

    ModalService& modal() override { return *_modal; }
    using IMain::toggleFavourites;
    void toggleFavourites(bool isVisible) override;
    Task<> openFile(std::shared_ptr<UserFile> file) override { return openFiles({std::move(file)}); }
    Task<> openFiles(Files files);
    // Opens copies of the files, one after the other. Changes never reach the files themselves.
    Task<> openReadOnly(QStringList paths);

    // For the main menu
    std::shared_ptr<DocVM> getSelectedDocVM() const override { return documentVM(); }
    std::shared_ptr<DocNavigationVM> getDocNavigationVM() const override
    {
        return documentVM() ? documentVM()->navigationTools() : nullptr;
    }
    std::shared_ptr<IViewModel> getPageManagerVM() override;
    QUuid getSelectedDocId() const override { return documentVM() ? documentVM()->contextDoc()->docId : QUuid(); }
    std::vector<QUuid> getDocIds() const override;
    int getDocCount() const override { return _context.documents().tabbedDocs().count(); }
    QString getDocName(QUuid docId) const override;
    QString getDocFolder(QUuid docId) const override;
    bool hasUnsavedChanges(QUuid docId) const override;
    Task<QByteArray> getDocThumb(QUuid docId, quint32 width, quint32 height, std::stop_token token) override;
    Task<> selectDoc(QUuid docId) override;
    Task<> closeDoc(QUuid docId) override;
    void saveDocument() override { commandSave.execute(); }

    // For the strip of favorite tools
    void insertImageFromFile() override { forward(&DocVM::commandInsertImageFromFile); }
    void insertImageFromCamera() override { forward(&DocVM::commandInsertImageFromCamera); }
    void undo() override { forward(&DocVM::commandUndo); }
    void redo() override { forward(&DocVM::commandRedo); }

    // For the page manager
    int getCurrentPage() const override { return currentPage(); }
    Q_INVOKABLE void changePage(int pageNumber) override;

    ViewModelBase* dialogVM() const { return dynamic_cast<ViewModelBase*>(_modal->current().value().get()); }
    ObservableCollectionBase* runningOperations() const;
    int getPageCount() const { return documentVM() ? documentVM()->getPageCount() : 0; }
    bool isPageIndicatorEnabled() const;
    ObservableBase* isZoomEnabled() const { return &_context.settings().displayZoom; }
    ObservableBase* isNavigationHistoryEnabled() const { return &_context.settings().displayNavigationHistory; }

    Q_SIGNAL void dialogVMChanged();
    Q_SIGNAL void pageCountChanged();
    Q_SIGNAL void isPageIndicatorEnabledChanged();

private:
    using Document = std::shared_ptr<ContextDoc>;

    Task<> onInitialize() override;
    Task<> onActivate() override;
    Task<> onDeactivate() override;
    Task<> onDispose() override;

    Task<> endDialogs();
    Task<> openWaitingFiles();
    Task<> open(Files files, bool asCopies = false);
    Task<> showSelectedDocument();
    void onDocumentChanged();
    void onTabbedDocsChanged(const CollectionChange<Document>& change);
    void subscribeToTabs(const std::vector<Document>& documents);
    void removeTabs(const std::vector<Document>& documents);
    void countTabs();
    void enableSave();
    Document findDocument(QUuid docId) const; // null if the document has no tab
    Task<> clearRecentFiles();
    void updateFavouritesVisibility(bool isVisible);
    void applyFavouritesSetting();

    // IDocVMAppDelegate
    void pageChanged(int page, bool canMovePageBack, bool canMovePageForward) override;
    void scaleChanged(double scale) override;
    void shareRequested() override;
    Task<> print() override;

    // IMain
    void showTabbedDocuments() override { menuVM()->commandShowTabbedDocuments.execute(); }
    void showExplorer() override;
    void showPageManager() override;
    void showSettings() override;
    void showDocBuilder() override;
    Task<> openSelectedDocInDocBuilder() override;
    void showWorkspace() override;
    Task<> closeAllDocuments() override;
    void showHelp() override;
    void showWalkthrough() override;
    Task<> openFilesBrowser() override;

    void forward(DelegateCommand<> DocVM::* command);
    void saveAs();
    void setZoom(int percentage);
    void zoomToFit(PageFitMode mode);
    void toggleMainMenuPinned();
    void cancelDialog();

    IAppContext& _context;
    const std::shared_ptr<ModalService> _modal = std::make_shared<ModalService>();
    Presentation _presentation;
    std::shared_ptr<ExplorerViewModel> _explorer; // this and the next two are created when first shown
    std::shared_ptr<SettingsViewModel> _settings;
    std::shared_ptr<DocBuilderVM> _docBuilder; // keeps its pages while another screen is shown
    std::shared_ptr<PageManagerVM> _pageManager; // page manager of the current document; created when first shown

    const std::shared_ptr<ProtractorViewModel> _protractorVM;

    AsyncLock _documentLocker; // serializes `showSelectedDocument`
    struct WaitingFiles {
        Files files;
        TaskSource<> opened;
    };
    std::deque<WaitingFiles> _startupQueue; // files to open when the workspace becomes active
    bool _isOpeningWaitingFiles = false;
    std::vector<Subscription> _subscriptions;
    std::vector<Subscription> _documentSubscriptions; // for events of the current document
    std::map<QUuid, std::vector<Subscription>> _tabSubscriptions;
};
