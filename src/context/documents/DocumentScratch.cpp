#include <context/documents/DocumentScratch.h>

#include <document/PageStructureArgs.h>
#include <framework/Guard.h>
#include <framework/Logger.h>
#include <framework/ReplaceFile.h>
#include <framework/Steps.h>
#include <QBuffer>
#include <QCryptographicHash>
#include <QDir>
#include <QFile>
#include <QFileInfo>
#include <QUuid>

namespace {

const auto noteFileName = QStringLiteral("Source.txt");
const auto snapshotName = QStringLiteral("Saved.pdf");
const auto outdatedSnapshotName = QStringLiteral("Saved before.pdf"); // new name of the snapshot after the next edit
const auto editedMark = QStringLiteral(" edited");
const auto mayOverwriteMark = QStringLiteral(" damaged");
const auto tempFolderMark = QStringLiteral(" passing");
const auto damagedName = QStringLiteral("Damaged.pdf");
const auto newVersionName = QStringLiteral("New version.pdf"); // name of a new working copy until it is complete

Task<bool> haveSameContent(std::shared_ptr<IFile> first, std::shared_ptr<IFile> second)
{
    const auto one = co_await first->openRead();
    const auto other = co_await second->openRead();
    co_await toPool();
    qint64 remaining = one->size();
    if (remaining != other->size())
        co_return false;
    while (remaining > 0) { // counts the bytes, because a read error must not be taken for the end of the file
        const auto block = one->read(1 << 18);
        if (block.isEmpty() || block != other->read(block.size()))
            co_return false;
        remaining -= block.size();
    }
    co_return true;
}

// Returns an empty string if reading fails.
QString hashOf(QIODevice& content)
{
    QCryptographicHash hash(QCryptographicHash::Md5); // detects changes, but is not meant as protection against attacks
    return hash.addData(&content) ? QString::fromLatin1(hash.result().toHex()) : QString();
}

// Returns a unique value if the file cannot be read, so that it does not match any other hash.
Task<QString> hashOf(std::shared_ptr<IFile> file)
{
    try {
        const auto content = co_await file->openRead();
        co_await toPool();
        if (const auto hash = hashOf(*content); !hash.isEmpty())
            co_return hash;
    } catch (const StorageError&) {
        Logger::write(std::current_exception(), true);
    }
    co_return QUuid::createUuid().toString(QUuid::Id128);
}

// Whether the file has the end marker of a complete PDF. Other data may follow the marker, but no further objects.
Task<bool> hasEndMarker(std::shared_ptr<IFile> file)
{
    constexpr qint64 endSize = 1 << 16;
    const auto content = co_await file->openRead();
    co_await toPool();
    content->seek(std::max<qint64>(0, content->size() - endSize));
    const auto end = content->read(endSize).toStdString();
    const auto marker = end.rfind("%%EOF");
    const bool isLast = marker != std::string::npos && end.find(" obj", marker) == std::string::npos;
    co_return isLast;
}

} // namespace

DocumentScratch::DocumentScratch(std::shared_ptr<IDirectory> directory, std::shared_ptr<IPdfService> pdfService)
    : _directory(std::move(directory)), _pdfService(std::move(pdfService)), _key(_directory->name())
{
}

QDateTime DocumentScratch::dateCreated() const
{
    return _scratchFile ? _scratchFile->dateCreated() : QDateTime();
}

Task<bool> DocumentScratch::initializeScratchFileFromScratchDir()
{
    Guard::isValid(!_scratchFile, QStringLiteral("Already initialized."));
    _scratchFile = co_await _directory->getFile(fileName);
    _mayHaveCausedCrash = co_await _directory->exists(crashMarkName);
    if (!_scratchFile)
        co_return false;
    const bool hasNote = co_await readNote();
    if (!hasNote || _hasEdits) // without edits, no write can have been interrupted
        co_await _pdfService->truncateIncompleteUpdate(_scratchFile);
    co_return true;
}

Task<bool> DocumentScratch::initialize(std::shared_ptr<IFile> source, bool hasEdits)
{
    co_await toPool();
    const auto sourceDate = source ? co_await source->getDateModified() : QDateTime();
    const auto sourceSize = sourceDate.isValid() ? qint64(co_await source->getSize()) : 0;
    bool isUpToDate = co_await initializeScratchFileFromScratchDir() && _sourceDate == sourceDate
        && (_sourceSize == sourceSize || _sourceSize == 0);
    if (_scratchFile) {
        _hasEdits |= hasEdits && co_await _directory->exists(noteFileName);
        if (!sourceDate.isValid())
            co_return true; // the source is not available, so the working copy is used as it is
        if (!isUpToDate && _isSavedInTempFolder) {
            isUpToDate = co_await isUnchangedSource(source);
            _hasEdits |= !isUpToDate; // the file was replaced by one without the changes that the user had saved
        }
        if (co_await isTruncated()) {
            co_await keepDamagedCopy();
            _scratchFile = nullptr;
            isUpToDate = false;
        } else if (!isUpToDate && _hasEdits) {
            if (co_await isSavedIn(source))
                _hasEdits = false; // the edits were saved right before a crash
            else if (co_await isUnchangedSource(source))
                isUpToDate = true;
            else
                co_return false;
        } else if (!isUpToDate && co_await isSourceTruncated(source) && !co_await isUnchangedSource(source)) {
            // The source was truncated after it was copied. The hash is compared, too, because some files never had an
            // end marker.
            co_return false;
        }
    }
    if (!isUpToDate) {
        Guard::isValid(source != nullptr, QStringLiteral("The file is not available, and there is no copy of it."));
        const auto copy = co_await _directory->addCopy(source, newVersionName);
        if (_scratchFile && _sourceDate.isValid()) // without a note, the old copy may be incomplete
            co_await keepAsOldVersion();
        co_await _directory->remove(noteFileName); // the note and the thumbnails (*.jpg) belong to the old version
        co_await _directory->deleteAny(QStringLiteral("*.jpg"));
        _sourceHash.clear();
        _mayOverwriteSource = false;
        _isSavedInTempFolder = false;
        co_await copy->rename(fileName);
        _scratchFile = copy;
    }
    if (_scratchFile->isReadOnly())
        co_await _scratchFile->setReadOnlyProperty(false);
    _sourceDate = sourceDate;
    _sourceSize = sourceSize;
    _isFlushed = false;
    co_return true;
}

Task<> DocumentScratch::moveIn(std::shared_ptr<IFile> file)
{
    if (!QFile::rename(file->path(), _directory->path() + u'/' + fileName))
        throw StorageError(QStringLiteral("“%1” cannot be moved.").arg(file->path()));
    co_await initializeScratchFileFromScratchDir();
    co_await recordEdits(true);
}

// Whether the working copy is truncated: it is smaller than noted, and has no end marker.
Task<bool> DocumentScratch::isTruncated()
{
    const auto size = qint64(co_await _scratchFile->getSize());
    co_return (size == 0 || size < _recordedSize) && !co_await hasEndMarker(_scratchFile);
}

Task<bool> DocumentScratch::isSourceTruncated(std::shared_ptr<IFile> source) const
{
    co_return co_await hasEndMarker(_scratchFile) && !co_await hasEndMarker(source);
}

Task<> DocumentScratch::keepDamagedCopy()
{
    if (!std::exchange(_hasEdits, false))
        co_return;
    co_await _scratchFile->rename(damagedName);
    _damagedFile = _scratchFile;
}

Task<bool> DocumentScratch::isSavedIn(std::shared_ptr<IFile> source)
{
    try {
        if (co_await haveSameContent(source, _scratchFile))
            co_return true;
        const auto snapshot = co_await _directory->getFile(snapshotName);
        co_return snapshot&& co_await haveSameContent(source, snapshot);
    } catch (const StorageError&) {
        Logger::write(std::current_exception(), true);
        co_return false; // keeps the edits, because the file cannot be compared
    }
}

Task<bool> DocumentScratch::isUnchangedSource(std::shared_ptr<IFile> file)
{
    const auto knownHash = _sourceHash.isEmpty() ? co_await hashOf(_scratchFile) : _sourceHash;
    const auto hash = co_await hashOf(file);
    if (hash == knownHash)
        co_return true;
    const auto outdatedSnapshot = co_await _directory->getFile(outdatedSnapshotName);
    if (!outdatedSnapshot || co_await hashOf(outdatedSnapshot) != hash)
        co_return false;
    _sourceHash = hash; // the program has crashed between a save and the update of the note
    co_return true;
}

Task<> DocumentScratch::flushNewCopy()
{
    if (_isFlushed)
        co_return;
    co_await _scratchFile->sync();
    co_await writeNote(_sourceDate, _hasEdits);
}

// Reads the note about the working copy. Returns false if there is none; then the working copy may be incomplete on the
// disk.
Task<bool> DocumentScratch::readNote()
{
    const auto file = co_await _directory->getFile(noteFileName);
    if (!file)
        co_return false;
    const auto note = co_await file->readText();
    _hasEdits = note.endsWith(editedMark);
    _sourceDate = QDateTime::fromString(note.section(u' ', 0, 0), Qt::ISODateWithMs);
    _recordedSize = note.section(u' ', 1, 1).toLongLong();
    const auto hash = note.section(u' ', 2, 2);
    _sourceHash = hash == editedMark.trimmed() ? QString() : hash; // older versions omitted an empty hash
    _sourceSize = note.section(u' ', 3, 3).toLongLong();
    _mayOverwriteSource = note.contains(mayOverwriteMark);
    _isSavedInTempFolder = note.contains(tempFolderMark);
    co_return true;
}

Task<> DocumentScratch::writeNote(QDateTime date, bool hasEdits)
{
    if (!_takeoverMessage.isEmpty())
        co_return;
    const auto file = co_await _directory->createFile(noteFileName, CollisionOption::OpenIfExists);
    const auto size = _scratchFile ? co_await _scratchFile->getSize() : 0;
    // Older versions of the program also read this file. They expect the hash as the third word, even if it is empty,
    // and " edited" at the end.
    auto note = date.toString(Qt::ISODateWithMs) + u' ' + QString::number(size) + u' ' + _sourceHash + u' '
        + QString::number(_sourceSize);
    if (_mayOverwriteSource)
        note += mayOverwriteMark;
    if (_isSavedInTempFolder)
        note += tempFolderMark;
    co_await file->writeText(hasEdits ? note + editedMark : note);
    _sourceDate = date;
    _hasEdits = hasEdits;
    _isFlushed = true;
    co_await removeSnapshot();
}

Task<> DocumentScratch::recordSave(
    std::shared_ptr<IFile> source, QDateTime date, bool hasEdits, bool mayOverwriteSource)
{
    _mayOverwriteSource = mayOverwriteSource;
    _sourceSize = qint64(co_await source->getSize());
    _sourceHash = co_await hashOf(source);
    co_await toPool();
    const QFileInfo file(source->path());
    const auto folder = QString(file.canonicalPath() + u'/');
    const bool isInTempFolder =
        isTemporaryLocation(file.path()) || folder.startsWith(QDir::temp().canonicalPath() + u'/');
    co_await toUi();
    _isSavedInTempFolder = isInTempFolder;
    co_await writeNote(date, hasEdits);
}

Task<> DocumentScratch::removeSnapshot()
{
    if (!_mayHaveSnapshot || !_takeoverMessage.isEmpty())
        co_return;
    co_await _directory->remove(snapshotName);
    co_await _directory->remove(outdatedSnapshotName);
    _mayHaveSnapshot = false;
}

Task<> DocumentScratch::recordEdits(bool hasEdits)
{
    const auto snapshot = hasEdits && _mayHaveSnapshot ? co_await _directory->getFile(snapshotName) : nullptr;
    if (snapshot) // the snapshot of an earlier save lacks the new edits
        co_await snapshot->rename(outdatedSnapshotName);
    if (hasEdits == _hasEdits && _isFlushed)
        co_return;
    if (hasEdits && _sourceHash.isEmpty() && _sourceDate.isValid())
        _sourceHash = co_await hashOf(_scratchFile); // before the first edit changes the working copy
    // If the folder was deleted, writing a note would create it again, without a working copy.
    if (co_await _directory->exists(fileName))
        co_await writeNote(_sourceDate, hasEdits);
}

void DocumentScratch::detachFromSource()
{
    _sourceDate = {};
    _sourceHash.clear();
    _mayOverwriteSource = false;
    _hasEdits = true;
    _isFlushed = false;
}

Task<std::shared_ptr<IPdfDocument>> DocumentScratch::openPdfFromScratch()
{
    Guard::isNotNull(_scratchFile, "Scratch file cannot be null");
    const bool isUnmodifiedCopy = !_hasEdits && _sourceHash.isEmpty(); // the first edit, save or repair sets the hash
    co_await toPool();
    QFile workingCopy(_scratchFile->path());
    workingCopy.open(QIODevice::ReadOnly);
    const auto document = co_await _pdfService->open(_scratchFile, true, isUnmodifiedCopy);
    // Opening replaces a damaged working copy with a repaired one. The hash is then calculated from the damaged one,
    // because it must match the source.
    if (isUnmodifiedCopy && qint64(co_await _scratchFile->getSize()) != workingCopy.size()) {
        const auto hash = hashOf(workingCopy);
        co_await toUi();
        _sourceHash = hash;
    }
    co_return document;
}

Task<> DocumentScratch::runWithCrashMark(std::function<Task<>()> work)
{
    const auto createMark = [this]() -> Task<> {
        co_await _directory->createFile(crashMarkName, CollisionOption::OpenIfExists);
    };
    if (!std::exchange(_hasCrashMark, true))
        co_await withLoggedFailure(createMark());
    std::exception_ptr failure;
    try {
        co_await work();
        co_return;
    } catch (...) {
        failure = std::current_exception();
    }
    co_await removeCrashMark();
    std::rethrow_exception(failure);
}

Task<> DocumentScratch::removeCrashMark()
{
    if (!std::exchange(_hasCrashMark, false))
        co_return;
    _mayHaveCausedCrash = false;
    const auto removeMark = [this]() -> Task<> { co_await _directory->remove(crashMarkName); };
    co_await withLoggedFailure(removeMark());
}

Task<std::unique_ptr<QIODevice>> DocumentScratch::createSnapshot(
    std::shared_ptr<IPdfDocument> document, bool isOptimized)
{
    co_await withLoggedFailure(removeSnapshot()); // left by a failed save, maybe because the disk was full
    try {
        if (!_takeoverMessage.isEmpty())
            throw StorageError(_takeoverMessage);
        const auto snapshot = co_await _directory->createFile(snapshotName, CollisionOption::ReplaceExisting);
        _mayHaveSnapshot = true;
        auto content = co_await snapshot->openWrite();
        co_await document->writeTo(*content, isOptimized);
        if (!content->seek(0)) // also flushes the write buffer
            throw StorageError(content->errorString());
        co_return content;
    } catch (const StorageError&) {
        Logger::write(std::current_exception(), true);
    }
    co_await withLoggedFailure(removeSnapshot()); // an incomplete snapshot would take the space that edits need
    // Keeps the snapshot in memory. This disk may be full, while the disk of the user's file still has space.
    auto content = std::make_unique<QBuffer>();
    content->open(QIODevice::ReadWrite);
    co_await document->writeTo(*content, isOptimized);
    content->seek(0);
    co_return content;
}

Task<std::shared_ptr<IPdfDocument>> DocumentScratch::openCopy(std::shared_ptr<IFile> copy, QString password) const
{
    const auto document = co_await _pdfService->open(copy, false);
    co_await toPool();
    if (document->isPasswordProtected())
        document->setPassword(password);
    document->initialize();
    co_return document;
}

Task<> DocumentScratch::copyWithoutPages(
    std::shared_ptr<IFile> target, std::vector<quint32> droppedPages, QString password, bool isOptimized)
{
    const auto trimmed = co_await _directory->createFile("Trimmed.pdf", CollisionOption::ReplaceExisting);
    const auto write = [&]() -> Task<> {
        co_await _scratchFile->copyTo(trimmed);
        const auto document = co_await openCopy(trimmed, password);
        co_await toPool();
        document->deletePages(PagesDeleteArgs(droppedPages));
        co_await document->save(std::stop_token(), isOptimized);
        document->dispose();
        co_await trimmed->copyTo(target);
    };
    const std::vector<std::function<Task<>()>> steps{write, [&] { return trimmed->remove(true); }};
    co_await allInOrder(steps);
}

Task<> DocumentScratch::rename(QString newKey)
{
    if (!_takeoverMessage.isEmpty())
        co_return;
    co_await _directory->rename(newKey);
    _scratchFile = co_await _directory->getFile(fileName);
    _key = std::move(newKey);
}

Task<std::shared_ptr<IFile>> DocumentScratch::findOldVersion() const
{
    return _directory->getFile(oldVersionName);
}

// Renames the working copy to `oldVersionName`. If such a file already exists, keeps that one instead, because the user
// has not seen any of the versions after it.
Task<> DocumentScratch::keepAsOldVersion()
{
    if (!co_await _directory->exists(oldVersionName))
        co_await _scratchFile->rename(oldVersionName);
}

Task<> DocumentScratch::dispose(bool keepsOldVersion)
{
    if (!_takeoverMessage.isEmpty())
        co_return;
    co_await removeCrashMark();
    co_await removeSnapshot();
    if (keepsOldVersion)
        co_await keepAsOldVersion();
    _scratchFile = nullptr;
    co_await _directory->remove(fileName);
    co_await _directory->remove(noteFileName);
}
