#pragma once

#include <context/DataLock.h>
#include <context/documents/DataEditor.h>
#include <context/documents/DocumentScratch.h>
#include <context/documents/OpenEditors.h>
#include <context/documents/ThumbCache.h>
#include <context/files/UserItems.h>
#include <document/IDocumentView.h>
#include <document/IPdfDocForView.h>
#include <framework/ReadOnlySet.h>
#include <framework/SharedObject.h>
#include <services/IUserActivity.h>
#include <services/LoadingState.h>

namespace DocLoadingStates {
Q_NAMESPACE
QML_NAMED_ELEMENT(DocLoadingState)
enum class DocLoadingState {
    Closed = 0,
    Opening = 1,
    Corrupt = 2,
    PasswordRequired = 3,
    Ready = 4,
    Blank = 5, // ready, but without pages
    Opened = 6, // shown by a viewer
    Invalid = 7
};
Q_ENUM_NS(DocLoadingState)
} // namespace DocLoadingStates
using DocLoadingStates::DocLoadingState;

// Stored state of a tab.
struct ContextDocStub {
    bool isSelected = false;
    bool isTemporary = true;
    bool isModified = true;
    QString sourceKey;
    QString fileName = {}; // name of a document without a file; if empty, the title of the PDF is used
    // The disk of the file does not respond, so the file must not be accessed. Not stored.
    bool isSourceUnresponsive = false;
};

// Text and options of the search panel.
struct SearchTerms {
    QString text;
    bool isCaseSensitive = false;
    bool isWholeWord = false;
};

// Navigation history of a document, for going back and forward.
struct PageJumps {
    struct Entry {
        std::shared_ptr<IPdfPage> page;
        std::optional<Point2D> topLeft; // point of the page in the upper left corner of the view
        std::optional<double> zoom; // no value if the page was fitted to the window

        bool operator==(const Entry&) const = default;
    };
    std::vector<Entry> entries;
    std::size_t current = 0;
};

class ContextDoc;

// Callback interface through which an open document uses `DocumentsController`.
class IContextDocDelegate {
public:
    virtual ~IContextDocDelegate() = default;

    virtual QString getCurrentAuthor() const = 0;
    virtual const IUserActivity& userActivity() const = 0;
    // Lock of the folder with the working copies. After another computer has taken over the folder, this process no
    // longer writes there. May be null.
    virtual std::shared_ptr<const DataLock> dataLock() const = 0;
    // Called for the first failed attempt to write the working copy, for example because the disk is full.
    // `isTakenOver`: another computer has taken over the folder, so further attempts will fail, too.
    virtual void alertScratchNotSaved(const QString& sourceName, const QString& reason, bool isTakenOver) = 0;
    // Called if the working copy with the unsaved edits of an earlier run is truncated. The document then shows the
    // content of the user's file.
    virtual void alertEditsLost(const QString& sourceName, const QString& damagedCopy) = 0;
    // Called if another program has changed the user's file since the last run. The unsaved edits continue as a
    // separate document.
    virtual void alertNewVersion(const QString& sourceName) = 0;
    // Called if the user's file is empty or truncated. The document, which has no unsaved edits, is then the only
    // complete copy.
    virtual void alertSourceDamaged(const QString& sourceName) = 0;
    // Opens the old version of a file that another program has written again without the user's annotations.
    virtual Task<> openOldVersion(std::shared_ptr<IFile> oldVersion, std::shared_ptr<ContextDoc> newVersion) = 0;
};

// Open document: the user's file, the working copy that receives the edits, and the undo history.
//
// Lives on the UI thread, and calls all its events there. Reading pages never waits for an edit or a save. The user's
// file is written only by the functions under "Saving".
class ContextDoc : public DataEditor, public IPdfDocForView {
    Q_OBJECT

    template <class T> using Value = Observable<ContextDoc, T>;
    template <class T> using ReadOnlyValue = const ObservableReadOnly<ContextDoc, T>;

    Value<QString> _sourceName{this};
    Value<QString> _sourcePath{this};
    Value<QDateTime> _dateCreated{this};
    Value<QDateTime> _dateModified{this};
    Value<quint64> _fileSize{this};
    Value<QString> _title{this};
    Value<quint32> _pageCount{this};
    Value<bool> _hasUnsavedChanges{this};
    Value<DocLoadingState> _loadingState{this};
    Value<LoadingState> _savingState{this};
    Value<int> _closings{this};

public:
    ~ContextDoc() override;
    // Creates a document and opens its PDF. Call `ensurePdfDocIsReady` before using it.
    static Task<std::shared_ptr<ContextDoc>> create(IContextDocDelegate& owner, ContextDocStub stub,
        std::shared_ptr<UserPdfFile> sourceFile, quint32 maxHistoryStates, std::shared_ptr<IDirectory> scratchDir,
        std::shared_ptr<IPdfService> pdfService);
    // Restores a tab of the last run. The PDF is opened later, by `ensurePdfDocIsReady`, because most restored tabs are
    // not viewed soon.
    static Task<std::shared_ptr<ContextDoc>> restore(IContextDocDelegate& owner, ContextDocStub stub,
        std::shared_ptr<UserPdfFile> sourceFile, quint32 maxHistoryStates, std::shared_ptr<IDirectory> scratchDir,
        std::shared_ptr<IPdfService> pdfService);
    // Opens and initializes the PDF. Afterwards, `loadingState` is `Ready`, `Blank` or `PasswordRequired`. Does nothing
    // if the document is ready.
    Task<> ensurePdfDocIsReady();
    Task<bool> unlock(QString password); // returns false if the password is wrong
    // Whether an earlier run has ended while it opened or rendered this document, probably by a crash. Such a document
    // is opened only when the user selects it.
    bool mayHaveCausedCrash() const { return _scratch->mayHaveCausedCrash(); }
    // Call it when a page was rendered without a crash.
    Task<> onRendered() { return _scratch->removeCrashMark(); }
    // Prepares the document for the first edit, which can take seconds for a long document. Call it when the user is
    // about to write.
    Task<> prepareEdits();
    // Waits for running edits, and closes the document. Pending edits are rejected. Deletes the working copy, unless it
    // may be the only file with the user's annotations.
    Task<> dispose();

    const QUuid docId = QUuid::createUuid();

    ReadOnlyValue<QString> sourceName{_sourceName};
    ReadOnlyValue<QString> sourcePath{_sourcePath}; // empty for a temporary document
    ReadOnlyValue<QDateTime> dateCreated{_dateCreated};
    ReadOnlyValue<QDateTime> dateModified{_dateModified};
    ReadOnlyValue<quint64> fileSize{_fileSize};
    ReadOnlyValue<QString> title{_title};
    ReadOnlyValue<quint32> pageCount{_pageCount};
    ReadOnlyValue<bool> hasUnsavedChanges{_hasUnsavedChanges};
    ReadOnlyValue<DocLoadingState> loadingState{_loadingState};
    ReadOnlyValue<LoadingState> savingState{_savingState};
    ReadOnlyValue<int> closings{_closings};

    Event<const ReadOnlySet<quint32>&> pageAppearanceChanged; // page numbers
    Event<const StructureChangedArgs&> docStructureChanged;
    Event<> docDataChanged; // called when `changeCount` changes, and by `detachFromFile`

    bool isReady() const { return _pdf && _pdf->isInitialized(); }
    bool isPasswordProtected() const { return _pdf && _pdf->isPasswordProtected(); }
    // Whether the document has no file, so that saving asks for a name.
    bool isTemporary() const { return _isTemporary; }
    QString sourceKey() const { return _sourceKey; }
    const std::shared_ptr<UserPdfFile>& sourceFile() const { return _sourceFile; } // may be null
    void setSourceFile(std::shared_ptr<UserPdfFile> sourceFile) { _sourceFile = std::move(sourceFile); }
    void setFormerFile(std::shared_ptr<UserPdfFile> file) { _formerFile = std::move(file); }
    // Returns the folder of the source file, or of the file that the document was detached from. Empty if there is
    // none.
    QString folder() const;
    std::shared_ptr<const DocumentScratch> scratch() const { return _scratch; }
    const std::shared_ptr<IDirectory>& cacheDirectory() const { return _scratch->directory(); }
    const std::shared_ptr<ThumbCache>& thumbCache() const { return _thumbCache; }

    // Viewer that shows the document, or null.
    IDocumentView* view() const { return _view; }
    void attachView(IDocumentView& view);
    void detachView(const IDocumentView& view);
    // Members of the document, not of its viewer, because they must be kept while no viewer shows the document.
    PageJumps pageJumps;
    SearchTerms searchTerms;
    OpenEditors openEditors{*this};

    // Members that only `DocumentsController` and `FilesController` use
    ContextDocStub stub() const;
    bool isSelected = false;
    AsyncLock activationLocker; // held while a password is checked
    void setLoadingState(DocLoadingState state) { _loadingState.set(state); }
    void setSavingState(LoadingState state) { _savingState.set(state); }
    ScopedRelease beginClosing();
    // How the document is saved from now on. True: the file is rewritten, so that removed content cannot be recovered.
    // False: an incremental update is appended, so that the digital signature stays valid. No value: not decided yet.
    std::optional<bool> rewritesFile;
    bool mayInvalidateSignature = false; // the user has agreed that saving invalidates the digital signature
    // The user has agreed to close this document, although its file may lack some of the annotations.
    bool mayLoseAnnotations = false;

    // Reading

    QString author() const override { return _pdf->author(); }
    std::shared_ptr<IPdfPage> getPage(quint32 pageNumber) override { return _pdf->getPage(pageNumber); }
    std::vector<std::shared_ptr<IPdfPage>> getPages() override { return _pdf->getPages(); }
    PaperSize getPaperSize(quint32 pageNumber);
    void searchText(const QString& pattern, bool isCaseSensitive, bool matchWord,
        const std::function<void(const DocumentSearchResult&)>& found, std::stop_token token) override;
    std::vector<std::shared_ptr<IPdfBookmark>> searchBookmarks(const std::shared_ptr<IPdfBookmark>& parent) override;
    std::vector<std::shared_ptr<IPdfPage>> searchPages(const PageSearchQuery& query) override;
    QString exportXfdf(const QString& documentName) override { return _pdf->exportXfdf(documentName); }
    MarkupHistoryData getMarkupHistory(const MarkupHistoryFilters& filters, std::stop_token token) override;
    Task<> print(std::function<void()> printCompletedCallback, QString documentName) override;

    // Saving. The document can be edited during a save. Edits that the written file lacks still count as unsaved.

    // Writes pending edits to the working copy now. They are also written automatically, soon after they are made.
    Task<> saveScratch();
    // Writes the current state of the document to a file, and returns the save point for `updateSourceFile`. With
    // `isAnnotatedPagesOnly`, writes only the pages with annotations, and then deletes the other pages from the open
    // document, too. With `checksForChanges`, fails if another program has changed the source file.
    Task<std::shared_ptr<SavePoint>> saveScratchAndCopyTo(std::shared_ptr<IFile> file, bool isOptimized = false,
        bool isAnnotatedPagesOnly = false, bool checksForChanges = false);
    Task<> copyTo(std::shared_ptr<IFile> file); // writes a copy; the document keeps its source file
    // Waits until no save of `DocumentsController` is running or pending.
    Task<> untilSaved();
    // Opens and initializes a file that is a copy of this document, with the password of this document.
    Task<std::shared_ptr<IPdfDocument>> openCopy(std::shared_ptr<IFile> copy);
    // Opens and initializes a second document with the current content. Later edits of this document do not change it.
    Task<std::shared_ptr<IPdfDocument>> openCurrentContent();
    // Saves the document to its source file. Fails if another program has changed the file, unless `overwritesChanges`
    // is set.
    Task<> saveToSourceAndRefresh(bool overwritesChanges = false);
    // Detaches the document from its file if saving would remove content that only other programs can read. Returns
    // whether the document has no file now.
    Task<bool> detachIfSavingLosesContent();
    Task<bool> invalidatesSignature(bool isOptimized);
    // Whether saving leaves removed content in the file, so that the digital signature stays valid.
    Task<bool> keepsRemovedContent();
    // Makes a file that was written by `saveScratchAndCopyTo` the source file of the document.
    Task<> updateSourceFile(
        QString newSourceKey, std::shared_ptr<UserPdfFile> source, std::shared_ptr<SavePoint> saved);
    // Whether another program has changed the source file since it was opened or last saved.
    Task<bool> isSourceChangedElsewhere();
    // Whether the source file is empty or truncated, while the working copy is complete.
    Task<bool> isSourceTruncated();
    // Detaches the document from its file. It continues as an unsaved document.
    Task<> detachFromFile();
    // Detaches the document only if its file was saved in a folder for temporary files, and no longer exists there.
    Task<> detachIfFileIsMissing();

private:
    ContextDoc(IContextDocDelegate& owner, const ContextDocStub& stub);
    template <class T, class... A> friend std::shared_ptr<T> makeShared(A&&... arguments);

    QString currentAuthor() const override { return _owner.getCurrentAuthor(); }
    Task<> finishTyping() override { return openEditors.finish(); }
    std::shared_ptr<IPdfDocument> getPdf() const override { return _pdf; }
    void invalidatePageAppearance(std::set<quint32> pages) override { refreshPages(std::move(pages)).forget(); }
    void invalidateDocStructure(StructureChangedArgs args) override { refreshStructure(std::move(args)).forget(); }
    Task<> refreshPages(std::set<quint32> pages);
    Task<> refreshStructure(StructureChangedArgs args);

    static Task<QByteArray> renderThumbnail(
        std::weak_ptr<ContextDoc> weak, quint32 pageNumber, quint32 width, quint32 height, std::stop_token token);

    Task<> initializeScratch(std::shared_ptr<UserPdfFile> sourceFile, ContextDocStub stub);
    Task<> openPdf();
    Task<> makeReady();
    std::shared_ptr<ThumbCache> createThumbCache(std::shared_ptr<IDirectory> directory);
    Task<bool> tryPassword(QString password);
    Task<> readFileAttributes(std::shared_ptr<IFile> file);
    void subscribeToPdf();
    void invalidateMovedThumbs();
    Task<std::shared_ptr<IFile>> findOldVersionWithAnnotations();
    Task<bool> mayBeLastWithAnnotations();

    void onModified();
    Task<ScopedRelease> lockScratch();
    void protectSource(bool wouldLoseContent);
    Task<bool> losesContent();
    static Task<> autosaveScratch(std::weak_ptr<ContextDoc> weak, std::stop_token token);
    static Task<std::optional<std::chrono::milliseconds>> saveStaleScratch(std::weak_ptr<ContextDoc> weak);
    void reportScratchFailure(std::exception_ptr failure);
    Task<bool> writeScratch();
    Task<std::unique_ptr<QIODevice>> createSnapshot(bool isOptimized);
    Task<> flushScratch();
    Task<> moveScratch(QString newKey);
    Task<> recordSave(std::shared_ptr<const SavePoint> saved);

    IContextDocDelegate& _owner;
    const std::shared_ptr<const DataLock> _dataLock;
    bool _isTemporary;
    bool _isDisposed = false;
    bool _isPrepared = false; // `prepareEdits` was called
    // The source file may be overwritten, although a save loses content that only other programs can read. Set when the
    // document is detached from the file that has this content.
    bool _mayOverwriteSource = false;
    QString _sourceKey;
    QString _fileName; // name of the file, or given name of a document without a file, or title of the PDF
    std::shared_ptr<UserPdfFile> _sourceFile;
    std::shared_ptr<UserPdfFile> _formerFile; // file that the document was detached from; may be null
    std::shared_ptr<DocumentScratch> _scratch;
    std::shared_ptr<ThumbCache> _thumbCache;
    using PageWithRotation = std::pair<std::shared_ptr<IPdfPage>, PageRotation>;
    std::vector<PageWithRotation> _pagesOfThumbs; // pages and their rotation, as shown by the thumbnails
    std::shared_ptr<IPdfDocument> _pdf; // not replaced after it was opened
    QString _password; // in memory only
    IDocumentView* _view = nullptr;

    AsyncLock _openingLock;
    AsyncLock _scratchLock; // held while the working copy is written or moved
    bool _isScratchStale = false; // the working copy lacks an edit
    bool _isAutosaving = false;
    bool _isScratchFailing = false; // writing the working copy has failed, and the user was notified
    std::stop_source _closing;
    std::vector<Subscription> _subscriptions;
    // Previous version of the file, with annotations that the current version lacks; otherwise null. It is opened in
    // another tab when the user views this document.
    std::shared_ptr<IFile> _oldVersion;
};
