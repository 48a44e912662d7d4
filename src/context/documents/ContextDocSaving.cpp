#include <context/documents/ContextDoc.h>

#include <context/documents/commands/PageCommands.h>
#include <document/DocumentExtensions.h>
#include <framework/Delay.h>
#include <framework/Logger.h>
#include <framework/ObservableWaits.h>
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

// Locks the folder of the working copy. Call it before changing anything there. If another computer has taken over the
// folder, disables all writes.
Task<ScopedRelease> ContextDoc::lockScratch()
{
    const auto self = sharedFrom(this);
    auto lock = co_await _scratchLock.lock();
    const auto takeover = co_await DataLock::findTakeover(_dataLock);
    if (!takeover.isEmpty())
        _scratch->disableWrites(takeover);
    co_return lock;
}

// Flushes a new working copy to the disk. Opening a document does not wait for this, but writing to the working copy
// does.
Task<> ContextDoc::flushScratch()
{
    const auto self = sharedFrom(this);
    const auto source = sourcePath.value();
    auto lock = co_await lockScratch();
    co_await toPool();
    try {
        co_await _scratch->flushNewCopy();
        lock.release(); // before accessing the disk of the user's file, which may not respond
        if (!source.isEmpty())
            removeStaleTempFiles(source);
    } catch (...) {
        Logger::write(std::current_exception(), true); // the first edit tries again, or notifies the user
    }
}

void ContextDoc::onModified()
{
    protectSource(_pdf->hasLostContent());
    _isScratchStale = true;
    if (!std::exchange(_isAutosaving, true))
        autosaveScratch(sharedFrom(this), _closing.get_token()).forget();
}

// Writes edits to the working copy until none are left. The first edit is written immediately, so that a crash does not
// lose it. Later edits are written together after a delay. Keeps no reference to the document during the delays.
Task<> ContextDoc::autosaveScratch(std::weak_ptr<ContextDoc> weak, std::stop_token token)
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
    doc->_isAutosaving = doc->_isScratchStale;
    if (!doc->_isScratchStale)
        co_return std::nullopt;
    if (doc->isReplacingStep())
        co_return 50ms;
    auto pause = 1000ms;
    try {
        if (co_await doc->writeScratch())
            pause = 200ms;
        doc->_isScratchFailing = doc->_isScratchFailing && !doc->_scratch->takeoverMessage().isEmpty();
    } catch (...) {
        doc->reportScratchFailure(std::current_exception());
    }
    co_return pause;
}

// Notifies the user of the first failure. While the user is writing, leaves the message to the next failed attempt.
// Shows no message while the document is being closed, because the user is then asked about unsaved changes anyway.
void ContextDoc::reportScratchFailure(std::exception_ptr failure)
{
    if (_owner.userActivity().isWriting() || closings.value() > 0 || std::exchange(_isScratchFailing, true))
        return;
    Logger::write(failure, true);
    _owner.alertScratchNotSaved(sourceName.value(), textForUser(failure), !_scratch->takeoverMessage().isEmpty());
}

Task<> ContextDoc::saveScratch()
{
    co_await writeScratch();
}

// Writes pending edits to the working copy. Returns false if the whole document had to be written, which takes longer.
Task<bool> ContextDoc::writeScratch()
{
    const auto self = sharedFrom(this);
    const auto lock = co_await lockScratch();
    co_await toUi();
    if (!_pdf || _isDisposed) // there are no edits
        co_return true;
    if (!_scratch->takeoverMessage().isEmpty()) {
        _isScratchStale = _isScratchStale && (isModified() || isEditing());
        if (_isScratchStale)
            throw StorageError(_scratch->takeoverMessage());
        co_return true;
    }
    const bool hasEdits = std::exchange(_isScratchStale, false);
    try {
        if (hasEdits)
            co_await _scratch->recordEdits(true);
        const bool isQuick = co_await _pdf->saveChanges();
        if (!_isScratchStale && !isEditing())
            co_await _scratch->recordEdits(isModified()); // the user may have undone all edits
        co_return isQuick;
    } catch (...) {
        _isScratchStale = true;
        throw;
    }
}

Task<std::shared_ptr<SavePoint>> ContextDoc::saveScratchAndCopyTo(
    std::shared_ptr<IFile> file, bool isOptimized, bool isAnnotatedPagesOnly, bool checksForChanges)
{
    const auto self = sharedFrom(this);
    co_await ensurePdfDocIsReady();
    checkIsUnlocked(*this);
    co_await toPool();
    if (file->isReadOnly())
        throw AccessDeniedError(QStringLiteral("File is read-only."));
    auto editLock = co_await lockEdits();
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
        const auto saved = createSavePoint();
        saved->isInScratch = isInScratch;
        const auto content = co_await createSnapshot(isOptimized || rewritesFile.value_or(false));
        editLock.release();
        co_await toUi();
        if (checksForChanges && co_await isSourceChangedElsewhere())
            throw StorageError(
                QStringLiteral("“%1” was changed by another application at the same moment.").arg(file->path()));
        std::exception_ptr failure;
        try {
            co_await file->copyFrom(*content, checksForChanges ? dateModified.value() : QDateTime());
            co_return saved;
        } catch (...) {
            failure = std::current_exception();
        }
        const auto lock = co_await lockScratch();
        co_await withLoggedFailure(_scratch->removeSnapshot()); // frees disk space, which later edits may need
        std::rethrow_exception(failure);
    }
    // Edits stay locked until the file is written. Otherwise, an edit on a page that is about to be deleted would be
    // lost.
    co_await _scratch->copyWithoutPages(file, droppedPages, _password, isOptimized);
    co_await applyLocked(std::make_shared<CommandDeletePages>(PagesDeleteArgs(std::move(droppedPages))));
    // Detaches the document from its old file, which keeps the deleted pages. This must also happen if
    // `updateSourceFile` fails later.
    _isTemporary = true;
    _sourceFile = nullptr;
    _sourcePath.set(QString());
    co_return createSavePoint();
}

Task<bool> ContextDoc::detachIfSavingLosesContent()
{
    const auto self = sharedFrom(this);
    co_await ensurePdfDocIsReady();
    checkIsUnlocked(*this);
    protectSource(co_await losesContent());
    co_return _isTemporary;
}

// Whether saving the document now would remove content that only other programs can read.
Task<bool> ContextDoc::losesContent()
{
    const bool isRewritten = rewritesFile.value_or(false);
    co_await toPool();
    const bool isLosing = _pdf->losesContent(isRewritten);
    co_await toUi();
    co_return isLosing;
}

Task<bool> ContextDoc::invalidatesSignature(bool isOptimized)
{
    const auto self = sharedFrom(this);
    co_await ensurePdfDocIsReady();
    checkIsUnlocked(*this);
    co_await toPool();
    co_return _pdf->invalidatesSignature(isOptimized);
}

Task<bool> ContextDoc::keepsRemovedContent()
{
    const auto self = sharedFrom(this);
    co_await ensurePdfDocIsReady();
    checkIsUnlocked(*this);
    co_await toPool();
    co_return _pdf->keepsRemovedContent();
}

Task<> ContextDoc::copyTo(std::shared_ptr<IFile> file)
{
    const auto self = sharedFrom(this);
    co_await saveScratchAndCopyTo(std::move(file));
    const auto lock = co_await lockScratch();
    co_await _scratch->removeSnapshot();
}

Task<> ContextDoc::untilSaved()
{
    const auto self = sharedFrom(this);
    do {
        co_await whileIs(savingState, LoadingState::Loading);
        // Lets the event loop of the UI thread run once, because another save that waits for the previous one starts
        // only then.
        co_await toPool();
        co_await toUi();
    } while (savingState.value() == LoadingState::Loading);
}

Task<std::unique_ptr<QIODevice>> ContextDoc::createSnapshot(bool isOptimized)
{
    const auto lock = co_await lockScratch();
    co_return co_await _scratch->createSnapshot(_pdf, isOptimized);
}

Task<std::shared_ptr<IPdfDocument>> ContextDoc::openCopy(std::shared_ptr<IFile> copy)
{
    return _scratch->openCopy(std::move(copy), _password);
}

// Opens the working copy itself, not a copy of it. Edits only append to this file, or replace it by another one, so the
// second document keeps reading the old content.
Task<std::shared_ptr<IPdfDocument>> ContextDoc::openCurrentContent()
{
    const auto self = sharedFrom(this);
    const auto editLock = co_await lockEdits();
    co_await saveScratch();
    Guard::isNotDisposed(!_scratch->scratchFile(), "ContextDoc");
    co_return co_await openCopy(_scratch->scratchFile());
}

Task<> ContextDoc::saveToSourceAndRefresh(bool overwritesChanges)
{
    const auto self = sharedFrom(this);
    Guard::isValid(_sourceFile != nullptr, QStringLiteral("The document has no file yet. Save it under a name first."));
    const auto file = _sourceFile->data;
    const auto saved = co_await saveScratchAndCopyTo(file, false, false, !overwritesChanges);
    co_await readFileAttributes(file);
    resetChangeCounter(saved);
    co_await recordSave(saved);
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
    _mayOverwriteSource = co_await losesContent() || _mayOverwriteSource;
    co_await readFileAttributes(source->data);
    co_await recordSave(saved);
}

// Records a save in the folder of the working copy, so that the next start does not treat the saved edits as unsaved.
// Failures are only logged, because the user's file is already written. In the worst case, the next start restores the
// working copy as a separate document.
Task<> ContextDoc::recordSave(std::shared_ptr<const SavePoint> saved)
{
    const auto lock = co_await lockScratch();
    try {
        if (!saved->isInScratch)
            co_return co_await _scratch->removeSnapshot();
        const auto source = _sourceFile->data;
        co_await _scratch->recordSave(
            source, dateModified.value(), isModified() || isEditing() || _isScratchStale, _mayOverwriteSource);
    } catch (...) {
        Logger::write(std::current_exception(), true);
    }
}

// Renames the folder of the working copy. The PDF stays open, because undo needs its objects.
Task<> ContextDoc::moveScratch(QString newKey)
{
    const auto lock = co_await lockScratch();
    co_await _scratch->rename(newKey);
    if (_pdf)
        _pdf->setFileLocation(_scratch->scratchFile());
}

Task<> ContextDoc::detachFromFile()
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

Task<> ContextDoc::detachIfFileIsMissing()
{
    const auto self = sharedFrom(this);
    const auto source = _scratch->isSavedInTempFolder() ? _sourceFile : nullptr;
    if (!source)
        co_return;
    const auto date = source->data->getDateModified();
    if (co_await isDoneWithin(1s, date) && !(co_await date).isValid())
        co_await detachFromFile();
}

Task<bool> ContextDoc::isSourceTruncated()
{
    const auto self = sharedFrom(this);
    const auto lock = co_await _scratchLock.lock();
    if (!_sourceFile)
        co_return false;
    co_return co_await _scratch->isSourceTruncated(_sourceFile->data);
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
    if (!co_await _scratch->isUnchangedSource(file))
        co_return true;
    co_await toUi();
    _dateModified.set(date);
    co_return false;
}
