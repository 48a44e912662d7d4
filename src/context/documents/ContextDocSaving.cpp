#include <context/documents/ContextDoc.h>

#include <context/documents/commands/PageCommands.h>
#include <document/DocumentExtensions.h>
#include <framework/Delay.h>
#include <framework/Logger.h>
#include <framework/ReplaceFile.h>
#include <framework/Steps.h>

using namespace std::chrono_literals;

namespace {

// As long as it is locked, a document can only be copied as it is.
void checkIsUnlocked(const ContextDoc& document)
{
    Guard::isValid(document.isReady() || !document.hasUnsavedChanges.value(),
        QStringLiteral("Enter the document's password first."));
}

} // namespace

// Before anything is changed in the folder of the working copy. Another computer may have gone on with it.
Task<Hold> ContextDoc::lockScratch()
{
    const auto self = sharedFrom(this);
    auto hold = co_await _scratchLock.lock();
    const auto takeover = co_await DataLock::findTakeover(_dataLock);
    if (!takeover.isEmpty())
        _scratch->leave(takeover);
    co_return hold;
}

// Nobody who opens a document waits for the disk, but whoever writes the working copy does.
Task<> ContextDoc::settleScratch()
{
    const auto self = sharedFrom(this);
    const auto source = sourcePath.value();
    auto hold = co_await lockScratch();
    co_await toPool();
    try {
        co_await _scratch->settle();
        hold.release(); // the disk of the user's file may not answer
        if (!source.isEmpty())
            removeLeftCopies(source);
    } catch (...) {
        Logger::write(std::current_exception(), true); // the first edit notes it again, or tells the user
    }
}

void ContextDoc::onModified()
{
    keepDamagedSource(_pdf->hasLosses());
    _isScratchStale = true;
    if (!std::exchange(_isKeeperRunning, true))
        keepScratchSaved(sharedFrom(this), _closing.get_token()).forget();
}

// The first edit is written at once, in case of a crash, and those that follow together. Nothing holds the document
// during the pauses.
Task<> ContextDoc::keepScratchSaved(std::weak_ptr<ContextDoc> weak, std::stop_token token)
{
    while (const auto pause = co_await saveStaleScratch(weak))
        co_await delay(*pause, token);
}

// Answers how long the next edits may wait. Nothing when none were left to write.
Task<std::optional<std::chrono::milliseconds>> ContextDoc::saveStaleScratch(std::weak_ptr<ContextDoc> weak)
{
    const auto doc = weak.lock();
    if (!doc)
        co_return std::nullopt;
    doc->_isKeeperRunning = doc->_isScratchStale;
    if (!doc->_isScratchStale)
        co_return std::nullopt;
    if (doc->isRewriting()) // what was typed before is not to leave the disk
        co_return 50ms;
    auto pause = 1000ms;
    try {
        if (co_await doc->writeScratch())
            pause = 200ms;
        doc->_isScratchFailing = doc->_isScratchFailing && !doc->_scratch->takeover().isEmpty(); // told once
    } catch (...) {
        doc->tellScratchFailure(std::current_exception());
    }
    co_return pause;
}

// The next try tells somebody who writes just now. Who closes the document is asked anyway.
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

// False when the whole document had to be written.
Task<bool> ContextDoc::writeScratch()
{
    const auto self = sharedFrom(this);
    const auto hold = co_await lockScratch();
    co_await toUi();
    if (!_pdf || _isDisposed) // there is nothing that the working copy lacks
        co_return true;
    if (!_scratch->takeover().isEmpty()) {
        _isScratchStale = _isScratchStale && (isModified() || isEditing()); // or the user's file has it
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
        isInScratch = false; // there may be no room for the working copy, but on the disk of the user's file
    }
    co_await toUi();
    if (droppedPages.empty()) {
        const auto saved = noteSavePoint();
        saved->isInScratch = isInScratch;
        const auto content = co_await openWhole(isOptimized || isWrittenAnew.value_or(false));
        edits.release();
        co_await toUi();
        if (isWatched && co_await isSourceChangedElsewhere()) // by now: a large file or a question takes its time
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
        co_await withLoggedFailure(_scratch->dropWholeCopy()); // later edits may need its room
        std::rethrow_exception(failure);
    }
    // Here edits wait until the file is written: one on a page that is about to go would be lost.
    co_await _scratch->copyWithoutPages(file, droppedPages, _password, isOptimized);
    co_await applyHeld(std::make_shared<CommandDeletePages>(PagesDeleteArgs(std::move(droppedPages))));
    // The file that it came from keeps these pages, even if the document cannot take the new one for its own.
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

// Whether a file that is written now lacks what only other programs can read.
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

// When that fails, the user's file is written all the same. At worst the working copy comes back as another document.
Task<> ContextDoc::noteSource(std::shared_ptr<const SavePoint> saved)
{
    const auto hold = co_await lockScratch();
    try {
        if (!saved->isInScratch) // the next start must not take the working copy for what the file has
            co_return co_await _scratch->dropWholeCopy();
        const auto source = _sourceFile->data;
        co_await _scratch->noteSaved(
            source, dateModified.value(), isModified() || isEditing() || _isScratchStale, _isDamageKnown);
    } catch (...) {
        Logger::write(std::current_exception(), true);
    }
}

// The engine's document stays open, and with it all that the history needs for undo.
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
    forceHasChanges(); // no file has what it holds
    docDataChanged();
}

Task<> ContextDoc::leaveLostSource()
{
    const auto self = sharedFrom(this);
    const auto source = _scratch->isSavedInPassing() ? _sourceFile : nullptr;
    if (!source)
        co_return;
    const auto date = source->data->getDateModified();
    if (co_await isDoneWithin(1s, date) && !(co_await date).isValid()) // a share that is silent keeps no tab open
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
    // Devices without a clock give all their files the same date.
    if (!date.isValid() || (date == dateModified.value() && co_await file->getSize() == fileSize.value()))
        co_return false;
    if (!co_await _scratch->isSource(file))
        co_return true;
    co_await toUi();
    _dateModified.set(date);
    co_return false;
}
