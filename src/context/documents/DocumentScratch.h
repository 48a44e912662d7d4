#pragma once

#include <document/IPdfService.h>
#include <services/IDirectory.h>

// The folder that belongs to one open document. It holds the working copy, on which all edits are made, and which
// brings unsaved edits back after a restart; page pictures lie beside it.
class DocumentScratch {
public:
    static constexpr auto fileName = "Document.pdf";
    static constexpr auto oldVersionName = "Old version.pdf";
    static constexpr auto openingMark = "Opening.txt";

    DocumentScratch(std::shared_ptr<IDirectory> directory, std::shared_ptr<IPdfService> pdfService);

    QString key() const { return _key; } // the folder's name
    const std::shared_ptr<IDirectory>& directory() const { return _directory; }
    const std::shared_ptr<IFile>& scratchFile() const { return _scratchFile; }
    QDateTime dateCreated() const; // of the working copy

    // Finds the copy that an earlier run left; false when there is none.
    Task<bool> initializeScratchFileFromScratchDir();
    // Copies the source, unless the copy that is there was made of it as it is, and is whole. False: the source has
    // changed since, but the copy was kept: it has edits, or is the last one.
    Task<bool> initialize(std::shared_ptr<IFile> source, bool hasEdits);
    Task<> adopt(std::shared_ptr<IFile> file); // a working copy that moves here, and has what no source has
    // Somebody has emptied the source, or not written it to its end yet, and the working copy is whole.
    Task<bool> isLastCopy(std::shared_ptr<IFile> source) const;
    // What is left of a copy that had edits and was cut short by a bad disk. Null: there was none.
    const std::shared_ptr<IFile>& damagedFile() const { return _damagedFile; }
    // Until this is done, a power cut can damage a new copy. It has no note by then, so the next start makes another
    // one; only the source must not go before.
    Task<> settle();
    // Remembered over a restart: the working copy was made of the source of this date, and whether it holds edits that
    // the source lacks. Note edits before they are written.
    Task<> noteSource(QDateTime date, bool hasEdits);
    // The source has just been written from here. `isDamageKnown`: it lacks what only other programs can read in an
    // older file, and may be written over.
    Task<> noteSaved(std::shared_ptr<IFile> source, QDateTime date, bool hasEdits, bool isDamageKnown);
    // Whether the file is still what the working copy was made of, or what was saved last. A new date says little:
    // backups and other programs that copy files change it, too.
    Task<bool> isSource(std::shared_ptr<IFile> file);
    Task<> noteEdits(bool hasEdits);
    // The working copy lacks what the source has. The next start must not take it for the source either, not even after
    // a crash that left no list of tabs.
    void leaveSource();
    QDateTime sourceDate() const { return _sourceDate; }
    bool hasEdits() const { return _hasEdits; }
    bool isDamageKnown() const { return _isDamageKnown; }
    // The user has saved it where other programs hand files over, and may take them away.
    bool isSavedInPassing() const { return _isSavedInPassing; }
    // A working copy of the source as it was before somebody else wrote it. It stays until it is known whether its
    // notes are in the new version.
    Task<std::shared_ptr<IFile>> findOldVersion() const;

    Task<std::shared_ptr<IPdfDocument>> openPdfFromScratch(); // still to be initialised
    // Some file may end the program, and would then do so at each start. So a mark lies beside the working copy from
    // here on, until the opening fails or somebody notes that all went well.
    Task<> tryOpening(std::function<Task<>()> opening);
    Task<> noteHarmless();
    bool hasEndedProgram() const { return _hasEndedProgram; } // an earlier run has left its mark
    // The document as it is now, for the user's file. The content stays what it is, whatever happens here meanwhile.
    // Until it is noted that the user's file has it, a copy tells the next start so, also when there are further edits.
    Task<std::unique_ptr<QIODevice>> openWhole(std::shared_ptr<IPdfDocument> document, bool isOptimized);
    // A file that was written from the working copy, ready for use.
    Task<std::shared_ptr<IPdfDocument>> openCopy(std::shared_ptr<IFile> copy, QString password) const;
    // The working copy without these pages becomes the content of the target.
    Task<> copyWithoutPages(
        std::shared_ptr<IFile> target, std::vector<quint32> droppedPages, QString password, bool isOptimized);
    Task<> rename(QString newKey);
    Task<> dropWholeCopy(); // the one of `openWhole`
    // Another computer goes on with the folder: from now on, nothing in it is changed from here.
    void leave(QString reason) { _takeover = std::move(reason); }
    const QString& takeover() const { return _takeover; } // empty: the folder is ours
    Task<> dispose(bool isKept); // deletes the working copy, or keeps it as the old version; the folder stays

private:
    Task<bool> readNote();
    Task<bool> isCutShort();
    Task<> setAside();
    Task<bool> isSavedIn(std::shared_ptr<IFile> source);
    Task<> keepAsOldVersion();

    std::shared_ptr<IDirectory> _directory;
    std::shared_ptr<IPdfService> _pdfService;
    QString _key;
    QString _takeover;
    std::shared_ptr<IFile> _scratchFile;
    std::shared_ptr<IFile> _damagedFile;
    qint64 _notedSize = 0; // of the working copy, which has grown since or was written anew
    QDateTime _sourceDate; // none: there is no source
    qint64 _sourceSize = 0; // 0: an older version has not noted it
    QString _sourceHash; // empty: the working copy still is what the source is
    bool _hasEdits = false;
    bool _isDamageKnown = false;
    bool _isSavedInPassing = false;
    bool _isSettled = true;
    bool _isMarked = false; // by this run
    bool _hasEndedProgram = false;
    bool _mayHaveWholeCopy = true; // an earlier run can have left one
};
