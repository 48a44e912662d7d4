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
#include <services/IHands.h>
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
    Opened = 6, // a viewer shows it
    Invalid = 7
};
Q_ENUM_NS(DocLoadingState)
} // namespace DocLoadingStates
using DocLoadingStates::DocLoadingState;

// What is remembered of a tab.
struct ContextDocStub {
    bool isSelected = false;
    bool isTemporary = true;
    bool isModified = true;
    QString sourceKey;
    QString fileName = {}; // names a document without a file; its title does where this is empty
    bool isSourceSilent = false; // not remembered: nobody asks its disk, which does not answer
};

// The places between which a reader has jumped.
struct PageJumps {
    struct Place {
        std::shared_ptr<IPdfPage> page;
        std::optional<Point2D> corner; // what of it was in the upper left corner of the view
        std::optional<double> zoom; // none: the page was fitted into the window

        bool operator==(const Place&) const = default;
    };
    std::vector<Place> places;
    std::size_t current = 0;
};

class ContextDoc;

// What an open document asks of its owner.
class IContextDocDelegate {
public:
    virtual ~IContextDocDelegate() = default;

    virtual QString getCurrentAuthor() const = 0;
    virtual const IHands& hands() const = 0;
    // Of the working copies: once another computer has taken them, they are left alone here. May be absent.
    virtual std::shared_ptr<const DataLock> dataLock() const = 0;
    // Edits are not safe at the moment: the disk is full, or gone. Told once; the writing is tried again until it
    // works, unless somebody else has the working copy.
    virtual void alertScratchNotSaved(const QString& sourceName, const QString& reason, bool isTaken) = 0;
    // A bad disk has damaged the edits of an earlier run. The document is as its file has it.
    virtual void alertEditsLost(const QString& sourceName, const QString& damagedCopy) = 0;
    // Its file has been changed by somebody else while the program did not run: the edits go on without it.
    virtual void alertNewVersion(const QString& sourceName) = 0;
    // Its file was emptied meanwhile, or has no end: the document, which has no edits, is all that is left.
    virtual void alertSourceDamaged(const QString& sourceName) = 0;
    // Somebody has made the file anew, without the user's notes. They are in the old version alone.
    virtual Task<> openOldVersion(std::shared_ptr<IFile> oldVersion, std::shared_ptr<ContextDoc> newVersion) = 0;
};

// One open document: the file it came from, the working copy that takes the edits, and the history of these.
//
// It belongs to the UI thread, and raises all its events there. Reading pages never waits for an edit or a save. The
// user's own file is written only by the operations under "Saving".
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
    // The document still has to be made ready.
    static Task<std::shared_ptr<ContextDoc>> create(IContextDocDelegate& owner, ContextDocStub stub,
        std::shared_ptr<UserPdfFile> sourceFile, quint32 maxHistoryStates, std::shared_ptr<IDirectory> scratchDir,
        std::shared_ptr<IPdfService> pdfService);
    // The same for a tab of the last run. Most of them are not looked at soon: the PDF itself is only opened when the
    // document is made ready.
    static Task<std::shared_ptr<ContextDoc>> restore(IContextDocDelegate& owner, ContextDocStub stub,
        std::shared_ptr<UserPdfFile> sourceFile, quint32 maxHistoryStates, std::shared_ptr<IDirectory> scratchDir,
        std::shared_ptr<IPdfService> pdfService);
    // Ends in `Ready`, `Blank` or `PasswordRequired`. Does nothing for a document that is ready.
    Task<> ensurePdfDocIsReady();
    Task<bool> unlock(QString password); // false: not this one
    // The last run ended while it was opened or drawn: only the user opens it again.
    bool hasEndedProgram() const { return _scratch->hasEndedProgram(); }
    Task<> noteDrawn() { return _scratch->noteHarmless(); } // a view shows it, and the program is still there
    // Somebody is about to write. The first edit of a long notebook takes seconds, and until then it is not safe.
    Task<> prepareEdits();
    // Closes the document for good, after the edits that run, and deletes the working copy, unless that may be the last
    // one that has the user's notes. Edits that still wait for their turn are refused.
    Task<> dispose();

    const QUuid docId = QUuid::createUuid();

    ReadOnlyValue<QString> sourceName{_sourceName};
    ReadOnlyValue<QString> sourcePath{_sourcePath}; // empty for a temporary document
    ReadOnlyValue<QDateTime> dateCreated{_dateCreated};
    ReadOnlyValue<QDateTime> dateModified{_dateModified}; // of the file when it was opened or last saved
    ReadOnlyValue<quint64> fileSize{_fileSize};
    ReadOnlyValue<QString> title{_title};
    ReadOnlyValue<quint32> pageCount{_pageCount};
    ReadOnlyValue<bool> hasUnsavedChanges{_hasUnsavedChanges};
    ReadOnlyValue<DocLoadingState> loadingState{_loadingState};
    ReadOnlyValue<LoadingState> savingState{_savingState};
    ReadOnlyValue<int> closings{_closings}; // under way: each may wait for a save, or for the user

    Event<const ReadOnlySet<quint32>&> pageAppearanceChanged; // page numbers
    Event<const StructureChangedArgs&> docStructureChanged;
    Event<> docDataChanged; // the change count

    bool isReady() const { return _pdf && _pdf->isInitialized(); }
    bool isPasswordProtected() const { return _pdf && _pdf->isPasswordProtected(); }
    // It has no file of its own yet: the first save asks for one.
    bool isTemporary() const { return _isTemporary; }
    QString sourceKey() const { return _sourceKey; } // leads to the source file; also the name of the scratch folder
    const std::shared_ptr<UserPdfFile>& sourceFile() const { return _sourceFile; } // may be absent
    void setSourceFile(std::shared_ptr<UserPdfFile> sourceFile) { _sourceFile = std::move(sourceFile); }
    void setFormerFile(std::shared_ptr<UserPdfFile> file) { _formerFile = std::move(file); } // which it has left
    QString folder() const; // of that file, or of the one that the document has left; empty when it never had any
    std::shared_ptr<const DocumentScratch> scratch() const { return _scratch; }
    const std::shared_ptr<IDirectory>& cacheDirectory() const { return _scratch->directory(); }
    const std::shared_ptr<ThumbCache>& thumbCache() const { return _thumbCache; }

    // The viewer that shows the document.
    IDocumentView* view() const { return _view; }
    void attachView(IDocumentView& view);
    void detachView(const IDocumentView& view);
    PageJumps pageJumps; // the way back waits here while another document is shown
    OpenEditors openEditors{*this};

    // For the documents controller.
    ContextDocStub stub() const;
    bool isSelected = false;
    AsyncLock activationLocker; // held while a password is tried
    void setLoadingState(DocLoadingState state) { _loadingState.set(state); }
    void setSavingState(LoadingState state) { _savingState.set(state); }
    Hold beginClosing();
    // What the user wants of all further saves: a small file in which nobody can read what was taken away, or one that
    // keeps its digital signature. Nothing: that was no question yet.
    std::optional<bool> isWrittenAnew;
    bool isSignatureGivenUp = false; // the user was told that saving ends it
    bool areNotesGivenUp = false; // the user was told that the file may lack them

    // Reading

    QString author() const override;
    std::shared_ptr<IPdfPage> getPage(quint32 pageNumber) override;
    std::vector<std::shared_ptr<IPdfPage>> getPages() override;
    PaperSize getPaperSize(quint32 pageNumber);
    void searchText(const QString& pattern, bool isCaseSensitive, bool matchWord,
        const std::function<void(const DocumentSearchResult&)>& found, std::stop_token token) override;
    std::vector<std::shared_ptr<IPdfBookmark>> searchBookmarks(const std::shared_ptr<IPdfBookmark>& parent) override;
    std::vector<std::shared_ptr<IPdfPage>> searchPages(const PageSearchQuery& query) override;
    QString exportXfdf(const QString& documentName) override;
    MarkupHistoryData getMarkupHistory(const MarkupHistoryFilters& filters, std::stop_token token) override;
    Task<> print(std::function<void()> printCompletedCallback, QString nameWithoutTitle) override;

    // Saving. Edits go on meanwhile; those that a written file lacks stay counted as unsaved.

    // The working copy is written by itself, some times a second while there are edits. This writes what is left, now.
    Task<> saveScratch();
    // Writes the document as it is now into another file, also without the pages that carry no annotation: the open
    // document loses these once the file is written. The answer tells `updateSourceFile` what the file holds.
    // `isWatched`: fails when somebody else has written the source meanwhile.
    Task<std::shared_ptr<SavePoint>> saveScratchAndCopyTo(std::shared_ptr<IFile> file, bool isOptimized = false,
        bool isAnnotatedPagesOnly = false, bool isWatched = false);
    Task<> copyTo(std::shared_ptr<IFile> file); // for others: the document goes on as it is
    Task<std::shared_ptr<IPdfDocument>> openCopy(std::shared_ptr<IFile> copy); // a file so written, ready for use
    // A second document, as this one is now. It changes no file.
    Task<std::shared_ptr<IPdfDocument>> openAsItIs();
    Task<> saveToSourceAndRefresh(bool isReplacing = false); // also what somebody else has written
    // Whether the source is better left alone, because the file would lack what only other programs can read. Then the
    // document has no source any more.
    Task<bool> leaveSourceIfNeeded();
    // What saving does to a digital signature, as `IPdfDocument` tells it.
    Task<bool> endsSignature(bool isOptimized);
    Task<bool> leavesRemains();
    // Makes a file that was written from the document its source.
    Task<> updateSourceFile(
        QString newSourceKey, std::shared_ptr<UserPdfFile> source, std::shared_ptr<SavePoint> saved);
    // Somebody else has written the source file since it was opened or last saved.
    Task<bool> isSourceChangedElsewhere();
    // Somebody has emptied that file, or not written it to its end yet: only the document is whole.
    Task<bool> isLastCopy();
    // From then on it is a document without a file of its own.
    Task<> leaveSource();
    // The same, but only where another program has taken that file away, and with it what the user has saved.
    Task<> leaveLostSource();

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

    Task<> fillScratch(std::shared_ptr<UserPdfFile> sourceFile, ContextDocStub stub);
    Task<> openPdf();
    Task<> makeReady();
    std::shared_ptr<ThumbCache> createThumbCache(std::shared_ptr<IDirectory> directory);
    Task<bool> tryPassword(QString password);
    Task<> readFileFacts(std::shared_ptr<IFile> file);
    void followPdf();
    void forgetMovedThumbs();
    Task<std::shared_ptr<IFile>> findLostNotes();
    Task<bool> mayHaveLostNotes();

    void onModified();
    Task<Hold> lockScratch();
    void keepDamagedSource(bool isDamaged);
    Task<bool> losesContent();
    static Task<> keepScratchSaved(std::weak_ptr<ContextDoc> weak, std::stop_token token);
    static Task<std::optional<std::chrono::milliseconds>> saveStaleScratch(std::weak_ptr<ContextDoc> weak);
    void tellScratchFailure(std::exception_ptr failure);
    Task<bool> writeScratch();
    Task<std::unique_ptr<QIODevice>> openWhole(bool isOptimized);
    Task<> settleScratch();
    Task<> moveScratch(QString newKey);
    Task<> noteSource(std::shared_ptr<const SavePoint> saved);

    IContextDocDelegate& _owner;
    const std::shared_ptr<const DataLock> _dataLock; // also while it is stored after its owner has gone
    bool _isTemporary;
    bool _isDisposed = false;
    bool _isPrepared = false; // for edits
    bool _isDamageKnown = false; // what is lost here stays in an older file: the present one may be written over
    QString _sourceKey;
    QString _fileName; // also of a temporary document: where it has none, its title
    std::shared_ptr<UserPdfFile> _sourceFile;
    std::shared_ptr<UserPdfFile> _formerFile; // that it has left to somebody else's changes; may be absent
    std::shared_ptr<DocumentScratch> _scratch;
    std::shared_ptr<ThumbCache> _thumbCache;
    using PlacedPage = std::pair<std::shared_ptr<IPdfPage>, PageRotation>;
    std::vector<PlacedPage> _placedPages; // as the pictures show them
    std::shared_ptr<IPdfDocument> _pdf; // the same from its opening to the end
    QString _password; // in memory only
    IDocumentView* _view = nullptr;

    AsyncLock _openingLock;
    AsyncLock _scratchLock; // the working copy is being written, or moved
    bool _isScratchStale = false; // it lacks an edit
    bool _isKeeperRunning = false; // who writes it while there are edits
    bool _isScratchFailing = false; // and the user knows
    std::stop_source _closing;
    std::vector<Subscription> _subscriptions;
    std::shared_ptr<IFile> _oldVersion; // has notes that the file lacks, and opens as soon as a view shows this one
};
