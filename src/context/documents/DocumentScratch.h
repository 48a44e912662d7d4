#pragma once

#include <document/IPdfService.h>
#include <services/IDirectory.h>

// Folder of an open document, with the working copy and the cached thumbnails. The working copy receives all edits, so
// that unsaved ones can be restored after a restart.
class DocumentScratch {
public:
    static constexpr auto fileName = "Document.pdf";
    static constexpr auto oldVersionName = "Old version.pdf";
    static constexpr auto crashMarkName = "Opening.txt";
    static constexpr auto viewSettingsName = "ViewSettings.json"; // written by `DocVM`

    DocumentScratch(std::shared_ptr<IDirectory> directory, std::shared_ptr<IPdfService> pdfService);

    QString key() const { return _key; } // the folder's name
    const std::shared_ptr<IDirectory>& directory() const { return _directory; }
    const std::shared_ptr<IFile>& scratchFile() const { return _scratchFile; }
    QDateTime dateCreated() const; // creation date of the working copy

    // Finds the working copy of an earlier run. Returns false if there is none.
    Task<bool> initializeScratchFileFromScratchDir();
    // Copies the source if the working copy is missing, truncated or outdated. Returns false, and keeps an outdated
    // working copy, if it has unsaved edits, or if the source is now truncated.
    Task<bool> initialize(std::shared_ptr<IFile> source, bool hasEdits);
    // Moves the file into this folder, as a working copy with unsaved edits.
    Task<> moveIn(std::shared_ptr<IFile> file);
    // Whether the source is empty or truncated, while the working copy is complete.
    Task<bool> isSourceTruncated(std::shared_ptr<IFile> source) const;
    // Truncated working copy with unsaved edits, if `initialize` has found one; otherwise null.
    const std::shared_ptr<IFile>& damagedFile() const { return _damagedFile; }
    // Flushes a new working copy to the disk, and then calls `writeNote`. If the power fails earlier, the next start
    // finds no note, and copies the source again. So the source must not be deleted until then.
    Task<> flushNewCopy();
    // Writes a note for the next start: the modification date of the source, and whether the working copy has edits
    // that the source lacks. Call it before edits are written to the working copy.
    Task<> writeNote(QDateTime date, bool hasEdits);
    // Updates the note after the document was saved to the source. `mayOverwriteSource`: later saves may overwrite the
    // source, although they drop content that this program cannot read, because an earlier file still has that content.
    Task<> recordSave(std::shared_ptr<IFile> source, QDateTime date, bool hasEdits, bool mayOverwriteSource);
    // Whether the file still has the content that was copied from it, or last saved to it. Compares hashes, because
    // backup and copy programs can change the date of an unchanged file.
    Task<bool> isUnchangedSource(std::shared_ptr<IFile> file);
    Task<> recordEdits(bool hasEdits);
    // Makes the working copy a separate document, because it lacks content of the source. `flushNewCopy` records this
    // for the next start, in case the program crashes before it stores the list of tabs.
    void detachFromSource();
    QDateTime sourceDate() const { return _sourceDate; }
    bool hasEdits() const { return _hasEdits; }
    bool mayOverwriteSource() const { return _mayOverwriteSource; }
    // Whether the user has saved the document in a folder for temporary files, such as /tmp, where other programs may
    // delete it.
    bool isSavedInTempFolder() const { return _isSavedInTempFolder; }
    // Returns the working copy of the previous version, if another program has changed the source. This copy is kept
    // until the program has checked whether the new version contains the annotations, too.
    Task<std::shared_ptr<IFile>> findOldVersion() const;

    Task<std::shared_ptr<IPdfDocument>> openPdfFromScratch(); // does not call `IPdfDocument::initialize`
    // Calls `work` while a mark file exists next to the working copy. The mark is removed if `work` throws, or by
    // `removeCrashMark`. If it still exists at the next start, the document has probably crashed the program, and is
    // not opened automatically.
    Task<> runWithCrashMark(std::function<Task<>()> work);
    Task<> removeCrashMark();
    bool mayHaveCausedCrash() const { return _mayHaveCausedCrash; } // an earlier run has left the mark file
    // Returns a snapshot of the document, for writing it to the user's file. Later edits do not change it. If possible,
    // the snapshot is a file in this folder that stays until the next `writeNote`. If the program crashes before that,
    // the next start compares the snapshot with the user's file to find out whether the save was finished.
    Task<std::unique_ptr<QIODevice>> createSnapshot(std::shared_ptr<IPdfDocument> document, bool isOptimized);
    // Opens and initializes the working copy, or another file with a version of the document. Does not change the file.
    Task<std::shared_ptr<IPdfDocument>> openCopy(std::shared_ptr<IFile> copy, QString password) const;
    // Writes the working copy to `target`, without these pages.
    Task<> copyWithoutPages(
        std::shared_ptr<IFile> target, std::vector<quint32> droppedPages, QString password, bool isOptimized);
    Task<> rename(QString newKey);
    Task<> removeSnapshot();
    // Prevents further changes in the folder, because another computer has taken it over.
    void disableWrites(QString reason) { _takeoverMessage = std::move(reason); }
    const QString& takeoverMessage() const { return _takeoverMessage; } // reason for `disableWrites`, or empty
    // Deletes the working copy, or renames it to `oldVersionName` if `keepsOldVersion`. The folder is not deleted.
    Task<> dispose(bool keepsOldVersion);

private:
    Task<bool> readNote();
    Task<bool> isTruncated();
    Task<> keepDamagedCopy();
    Task<bool> isSavedIn(std::shared_ptr<IFile> source);
    Task<> keepAsOldVersion();

    std::shared_ptr<IDirectory> _directory;
    std::shared_ptr<IPdfService> _pdfService;
    QString _key;
    QString _takeoverMessage;
    std::shared_ptr<IFile> _scratchFile;
    std::shared_ptr<IFile> _damagedFile;
    qint64 _recordedSize = 0; // size of the working copy when the note was written; a smaller file may be truncated
    QDateTime _sourceDate; // invalid if there is no source
    qint64 _sourceSize = 0; // 0 if the note is from an older version of the program
    QString _sourceHash; // empty while the working copy is identical to the source
    bool _hasEdits = false;
    bool _mayOverwriteSource = false;
    bool _isSavedInTempFolder = false;
    bool _isFlushed = true;
    bool _hasCrashMark = false; // this run has created the mark file
    bool _mayHaveCausedCrash = false;
    bool _mayHaveSnapshot = true; // true at first, because an earlier run may have left one
};
