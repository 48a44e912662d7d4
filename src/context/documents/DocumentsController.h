#pragma once

#include <context/ControllerBase.h>
#include <context/documents/IDocuments.h>
#include <context/RecordsFile.h>
#include <framework/AsyncReadWriteLock.h>

// Creates, saves and closes documents, and stores the list of tabs, which is restored at the next start.
class DocumentsController : public ControllerBase, public IDocuments, private IContextDocDelegate {
    using Doc = std::shared_ptr<ContextDoc>;

    Observable<IDocuments, Doc> _selectedContextDoc{this};
    const ObservableReadOnly<IDocuments, Doc> _readOnlySelectedDoc{_selectedContextDoc};

public:
    using ControllerBase::ControllerBase;

    const ObservableReadOnly<IDocuments, Doc>& selectedContextDoc() const override { return _readOnlySelectedDoc; }
    const Documents& tabbedDocs() const override { return _tabs; }
    Doc findTab(const QString& path) const override;
    std::vector<QString> getTabbedDocScratchDirNames() const; // names of the folders with the working copies

    Task<DocumentResponse> createContextDoc(std::shared_ptr<UserPdfFile> file, ContextDocStub stub) override;
    Task<DocumentResponse> createAndSelectContextDoc(
        QString title, quint32 pageCount, PaperSize size, ColorComponents backgroundColor) override;
    Task<DocumentResponse> createAndSelectContextDoc(
        QString title, quint32 pageCount, PaperSize size, PageOverlayMode backgroundPattern) override;
    Task<DocumentResponse> createAndSelectContextDoc(
        QString title, quint32 pageCount, std::shared_ptr<IFile> source) override;

    Task<ContextResponse> tabDocument(Doc doc) override;
    Task<ContextResponse> selectDocument(std::optional<QUuid> documentId) override;
    Task<> selectNextDoc() override { return selectNeighbour(1); }
    Task<> selectPreviousDoc() override { return selectNeighbour(-1); }
    Task<ContextResponse> unlockDocument(Doc document, QString password) override;
    Task<ContextResponse> removeContextDoc(Doc document, bool forceClose) override;
    Task<ContextResponse> removeAllContextDocs() override;
    Task<> untilClosed(QString sourceKey, std::stop_token token) override;

    Task<ContextResponse> saveDocument(Doc document) override;
    Task<ContextResponse> saveDocumentAs(Doc document, SaveAsOptions options) override;

    Task<ContextResponseWith<std::shared_ptr<IFile>>> cloneDocScratchToTempFile(Doc document) override;
    Task<> share(Doc document) override;
    Task<> print(Doc document, bool isAnnotatedOnly) override;

private:
    Task<> onInitialize() override;
    Task<> onSuspend() override;
    QString getCurrentAuthor() const override;
    const IUserActivity& userActivity() const override { return context().userActivity(); }
    std::shared_ptr<const DataLock> dataLock() const override { return serviceFactory().dataLock(); }
    void alertScratchNotSaved(const QString& sourceName, const QString& reason, bool isTakenOver) override;
    void alertEditsLost(const QString& sourceName, const QString& damagedCopy) override;
    void alertNewVersion(const QString& sourceName) override;
    void alertSourceDamaged(const QString& sourceName) override;
    Task<> openOldVersion(std::shared_ptr<IFile> oldVersion, Doc newVersion) override;

    // The tab file
    Task<> restoreTabs();
    Task<std::vector<ContextDocStub>> readStubs();
    Task<std::vector<ContextDocStub>> findWorkingCopies();
    Task<Doc> restoreTab(
        ContextDocStub stub, QStringList& notRestored, QStringList& withMissingFile, QStringList& unresponsive);
    Task<bool> openRestored(Doc doc);
    void alertNotRestored(const QStringList& names);
    void alertMissingFiles(const QStringList& names);
    void alertUnresponsiveFiles(const QStringList& names);
    Task<std::shared_ptr<UserPdfFile>> findSource(QString key, bool& isUnresponsive);
    Task<> saveTabs();

    // Creating
    Task<std::shared_ptr<IFile>> createTemporaryFile(QString title);
    template <class Background>
    Task<DocumentResponse> createBlank(
        QString title, quint32 pageCount, PaperSize size, Background background, QString backgroundName);
    Task<DocumentResponse> openTemporaryFile(std::shared_ptr<IFile> file, QString name, bool isModified = true);

    // Tabs
    void addTabs(const std::vector<Doc>& docs);
    Task<> selectNeighbour(int step);

    // Saving and closing
    static Task<> untilNextSaveCanStart(Doc document);
    static Task<ScopedRelease> beginSaving(Doc document);
    Task<> untilUserPauses();
    Task<std::optional<ContextResponse>> saveToSource(Doc document);
    Task<std::shared_ptr<IFile>> chooseTarget(Doc document, QString name);
    Task<> saveToTarget(Doc document, std::shared_ptr<IFile> target, SaveAsOptions options);
    Task<bool> confirmForSignature(Doc document, bool isRewritten);
    Task<> alertNotSaved(QString pathOrName, std::exception_ptr failure);
    Task<bool> confirmAllPages(QString operation);
    Task<bool> finishOpenEditors(std::vector<Doc> docs);
    static Task<std::vector<Doc>> endEditing(std::vector<Doc> docs);
    static Task<> storeEdits(Doc doc);
    Task<> closeTabs(std::vector<Doc> docs);

    Task<> printCurrentContent(Doc document, bool isAnnotatedOnly);

    std::shared_ptr<IDirectory> _scratchDirectory;
    std::optional<RecordsFile> _tabFile;
    std::optional<std::vector<QJsonObject>> _savedRecords; // content of the tab file
    AsyncLock _tabFileLock;

    ObservableCollection<Doc> _tabs;
    std::map<QUuid, Subscription> _changeSubscriptions; // key: `ContextDoc::docId`
    // Has one lock for each source key. Makes reopening a file wait until its old tab is completely closed.
    KeyedAsyncLock<QString> _scratchLock;
    AsyncReadWriteLock _closingLock; // read-locked while tabs are being closed, so that `onSuspend` can wait for them
    AsyncLock _selectLock;
    std::stop_source _pendingSelection; // cancels the latest `selectDocument`
    Subscription _maxHistoryStatesChanged;
};
