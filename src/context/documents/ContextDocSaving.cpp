#include <context/documents/ContextDoc.h>

#include <context/documents/commands/PageCommands.h>
#include <document/DocumentExtensions.h>
#include <framework/Delay.h>
#include <framework/Logger.h>
#include <framework/ReplaceFile.h>
#include <framework/Steps.h>

using namespace std::chrono_literals;

namespace {

// Throws if the document has unsaved changes, but is still locked by its password.
void checkIsUnlocked(const ContextDoc& document)
{
    Guard::isValid(document.isReady() || !document.hasUnsavedChanges.value(),
        QStringLiteral("Enter the document's password first."));
}

} // namespace

// Call it before changing anything in the folder of the working copy. Also checks whether another computer has taken
// over the folder.
Task<Hold> ContextDoc::lockScratch()
{
    const auto self = sharedFrom(this);
    auto hold = co_await _scratchLock.lock();
    const auto takeover = co_await DataLock::findTakeover(_dataLock);
    if (!takeover.isEmpty())
        _scratch->leave(takeover);
    co_return hold;
}

// Flushes a new working copy to the disk. Opening a document does not wait for this, but writing to the working copy
// does.
Task<> ContextDoc::settleScratch()
{
    const auto self = sharedFrom(this);
    const auto source = sourcePath.value();
    auto hold = co_await lockScratch();
    co_await toPool();
    try {
        co_await _scratch->settle();
        hold.release(); // before accessing the disk of the user's file, which may not respond
        if (!source.isEmpty())
            removeLeftCopies(source);
    } catch (...) {
        Logger::write(std::current_exception(), true); // the first edit tries again, or notifies the user
    }
}

void ContextDoc::onModified()
{
    keepDamagedSource(_pdf->hasLosses());
    _isScratchStale = true;
    if (!std::exchange(_isKeeperRunning, true))
        keepScratchSaved(sharedFrom(this), _closing.get_token()).forget();
}

// Writes edits to the working copy until none are left. The first one is written immediately, in case of a crash, and
// later ones together after a delay. Keeps no reference to the document during the delays.
Task<> ContextDoc::keepScratchSaved(std::weak_ptr<ContextDoc> weak, std::stop_token token)
{
    while (const auto pause = co_await saveStaleScratch(weak))
        co_await delay(*pause, token);
}

// Writes pending edits. Returns the delay until the next call, or no value if there were none.
Task<std::optional<std::chrono::milliseconds>> ContextDoc::saveStaleScratch(std::weak_ptr<ContextDoc> weak)
{
    const auto doc = weak.lock();
    if (!doc)
        co_return std::nullopt;
    doc->_isKeeperRunning = doc->_isScratchStale;
    if (!doc->_isScratchStale)
        co_return std::nullopt;
    if (doc->isRewriting())
        co_return 50ms;
    auto pause = 1000ms;
    try {
        if (co_await doc->writeScratch())
            pause = 200ms;
        doc->_isScratchFailing = doc->_isScratchFailing && !doc->_scratch->takeover().isEmpty();
    } catch (...) {
        doc->tellScratchFailure(std::current_exception());
    }
    co_return pause;
}

// Notifies the user once. If the user is just writing, the next attempt does so. While the document is being closed,
// the user is asked anyway.
void ContextDoc::tellScratchFailure(std::exception_ptr failure)
{
    if (_owner.hands().areBusy() || closings.value() > 0 || std::exchange(_isScratchFailing, true))
        return;
    Logger::write(failure, true);
    _owner.alertScratchNotSaved(sourceName.value(), textForUser(failure), !_scratch->takeover().isEmpty());
}

Task<> ContextDoc::saveScratch()
{
    co_await writeScratch();
}

// Returns false if the whole document had to be written, which takes longer.
Task<bool> ContextDoc::writeScratch()
{
    const auto self = sharedFrom(this);
    const auto hold = co_await lockScratch();
    co_await toUi();
    if (!_pdf || _isDisposed) // there are no edits
        co_return true;
    if (!_scratch->takeover().isEmpty()) {
        _isScratchStale = _isScratchStale && (isModified() || isEditing());
        if (_isScratchStale)
            throw StorageError(_scratch->takeover());
        co_return true;
    }
    const bool hasEdits = std::exchange(_isScratchStale, false);
    try {
        if (hasEdits)
            co_await _scratch->noteEdits(true);
        const bool isQuick = co_await _pdf->saveChanges();
        if (!_isScratchStale && !isEditing())
            co_await _scratch->noteEdits(isModified()); // they may have been undone
        co_return isQuick;
    } catch (...) {
        _isScratchStale = true;
        throw;
    }
}

Task<std::shared_ptr<SavePoint>> ContextDoc::saveScratchAndCopyTo(
    std::shared_ptr<IFile> file, bool isOptimized, bool isAnnotatedPagesOnly, bool isWatched)
{
    const auto self = sharedFrom(this);
    co_await ensurePdfDocIsReady();
    checkIsUnlocked(*this);
    co_await toPool();
    if (file->isReadOnly())
        throw AccessDeniedError(QStringLiteral("File is read-only."));
    auto edits = co_await lockEdits();
    Guard::isNotDisposed(_isDisposed, "ContextDoc");
    auto droppedPages = isAnnotatedPagesOnly ? pagesWithoutAnnotations(*_pdf) : std::vector<quint32>();
    bool isInScratch = true;
    try {
        co_await saveScratch();
    } catch (...) {
        if (!droppedPages.empty())
            throw;
        Logger::write(std::current_exception(), true);
        isInScratch = false; // continues, because the disk of the user's file may still have space
    }
    co_await toUi();
    if (droppedPages.empty()) {
        const auto saved = noteSavePoint();
        saved->isInScratch = isInScratch;
        const auto content = co_await openWhole(isOptimized || isWrittenAnew.value_or(false));
        edits.release();
        co_await toUi();
        if (isWatched && co_await isSourceChangedElsewhere())
            throw StorageError(
                QStringLiteral("“%1” was changed by another application at the same moment.").arg(file->path()));
        std::exception_ptr failure;
        try {
            co_await file->copyFrom(*content, isWatched ? dateModified.value() : QDateTime());
            co_return saved;
        } catch (...) {
            failure = std::current_exception();
        }
        const auto hold = co_await lockScratch();
        co_await withLoggedFailure(_scratch->dropWholeCopy()); // later edits may need its space
        std::rethrow_exception(failure);
    }
    // Here, edits are locked until the file is written. Otherwise, an edit on a page that is about to be deleted would
    // be lost.
    co_await _scratch->copyWithoutPages(file, droppedPages, _password, isOptimized);
    co_await applyHeld(std::make_shared<CommandDeletePages>(PagesDeleteArgs(std::move(droppedPages))));
    // Detaches the document from its old file, which keeps the deleted pages. This must also happen if
    // `updateSourceFile` fails later.
    _isTemporary = true;
    _sourceFile = nullptr;
    _sourcePath.set(QString());
    co_return noteSavePoint();
}

Task<bool> ContextDoc::leaveSourceIfNeeded()
{
    const auto self = sharedFrom(this);
    co_await ensurePdfDocIsReady();
    checkIsUnlocked(*this);
    keepDamagedSource(co_await losesContent());
    co_return _isTemporary;
}

// Whether saving the document now would remove content that only other programs can read.
Task<bool> ContextDoc::losesContent()
{
    const bool isRewritten = isWrittenAnew.value_or(false);
    co_await toPool();
    const bool isLosing = _pdf->losesContent(isRewritten);
    co_await toUi();
    co_return isLosing;
}

Task<bool> ContextDoc::endsSignature(bool isOptimized)
{
    const auto self = sharedFrom(this);
    co_await ensurePdfDocIsReady();
    checkIsUnlocked(*this);
    co_await toPool();
    co_return _pdf->endsSignature(isOptimized);
}

Task<bool> ContextDoc::leavesRemains()
{
    const auto self = sharedFrom(this);
    co_await ensurePdfDocIsReady();
    checkIsUnlocked(*this);
    co_await toPool();
    co_return _pdf->leavesRemains();
}

Task<> ContextDoc::copyTo(std::shared_ptr<IFile> file)
{
    const auto self = sharedFrom(this);
    co_await saveScratchAndCopyTo(std::move(file));
    const auto hold = co_await lockScratch();
    co_await _scratch->dropWholeCopy();
}

Task<std::unique_ptr<QIODevice>> ContextDoc::openWhole(bool isOptimized)
{
    const auto hold = co_await lockScratch();
    co_return co_await _scratch->openWhole(_pdf, isOptimized);
}

Task<std::shared_ptr<IPdfDocument>> ContextDoc::openCopy(std::shared_ptr<IFile> copy)
{
    return _scratch->openCopy(std::move(copy), _password);
}

// No file is copied: the working copy only grows, or is replaced, and a document reads what was there when it was
// opened.
Task<std::shared_ptr<IPdfDocument>> ContextDoc::openAsItIs()
{
    const auto self = sharedFrom(this);
    const auto edits = co_await lockEdits();
    co_await saveScratch();
    Guard::isNotDisposed(!_scratch->scratchFile(), "ContextDoc");
    co_return co_await openCopy(_scratch->scratchFile());
}

Task<> ContextDoc::saveToSourceAndRefresh(bool isReplacing)
{
    const auto self = sharedFrom(this);
    Guard::isValid(_sourceFile != nullptr, QStringLiteral("The document has no file yet. Save it under a name first."));
    const auto file = _sourceFile->data;
    const auto saved = co_await saveScratchAndCopyTo(file, false, false, !isReplacing);
    co_await readFileFacts(file);
    resetChangeCounter(saved);
    co_await noteSource(saved);
}

Task<> ContextDoc::updateSourceFile(
    QString newSourceKey, std::shared_ptr<UserPdfFile> source, std::shared_ptr<SavePoint> saved)
{
    const auto self = sharedFrom(this);
    co_await toUi();
    if (newSourceKey != _scratch->key())
        co_await moveScratch(newSourceKey);
    _isTemporary = false;
    _sourceKey = newSourceKey;
    _sourceFile = source;
    _formerFile = nullptr;
    _fileName = source->name;
    _sourceName.set(source->name);
    _sourcePath.set(source->path);
    resetChangeCounter(saved);
    _isDamageKnown = co_await losesContent() || _isDamageKnown;
    co_await readFileFacts(source->data);
    co_await noteSource(saved);
}

// Notes what was saved. Failures are only logged, because the user's file is already written. In the worst case, the
// next start restores the working copy as a separate document.
Task<> ContextDoc::noteSource(std::shared_ptr<const SavePoint> saved)
{
    const auto hold = co_await lockScratch();
    try {
        if (!saved->isInScratch)
            co_return co_await _scratch->dropWholeCopy();
        const auto source = _sourceFile->data;
        co_await _scratch->noteSaved(
            source, dateModified.value(), isModified() || isEditing() || _isScratchStale, _isDamageKnown);
    } catch (...) {
        Logger::write(std::current_exception(), true);
    }
}

// Renames the folder of the working copy. The PDF stays open, because undo needs its objects.
Task<> ContextDoc::moveScratch(QString newKey)
{
    const auto hold = co_await lockScratch();
    co_await _scratch->rename(newKey);
    if (_pdf)
        _pdf->followFile(_scratch->scratchFile());
}

Task<> ContextDoc::leaveSource()
{
    const auto self = sharedFrom(this);
    const auto newKey = QUuid::createUuid().toString(QUuid::WithoutBraces);
    co_await moveScratch(newKey);
    co_await toUi();
    _isTemporary = true;
    _sourceKey = newKey;
    _formerFile = std::exchange(_sourceFile, nullptr);
    _sourcePath.set(QString());
    forceHasChanges(); // no file contains the current state
    docDataChanged();
}

Task<> ContextDoc::leaveLostSource()
{
    const auto self = sharedFrom(this);
    const auto source = _scratch->isSavedInPassing() ? _sourceFile : nullptr;
    if (!source)
        co_return;
    const auto date = source->data->getDateModified();
    if (co_await isDoneWithin(1s, date) && !(co_await date).isValid())
        co_await leaveSource();
}

Task<bool> ContextDoc::isLastCopy()
{
    const auto self = sharedFrom(this);
    const auto hold = co_await _scratchLock.lock();
    if (!_sourceFile)
        co_return false;
    co_return co_await _scratch->isLastCopy(_sourceFile->data);
}

Task<bool> ContextDoc::isSourceChangedElsewhere()
{
    const auto self = sharedFrom(this);
    if (!_sourceFile)
        co_return false;
    const auto file = _sourceFile->data;
    const auto date = co_await file->getDateModified();
    // Also compares the size, because devices without a clock give all their files the same date.
    if (!date.isValid() || (date == dateModified.value() && co_await file->getSize() == fileSize.value()))
        co_return false;
    if (!co_await _scratch->isSource(file))
        co_return true;
    co_await toUi();
    _dateModified.set(date);
    co_return false;
}
