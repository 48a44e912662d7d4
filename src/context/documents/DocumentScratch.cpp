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
const auto wholeCopyName = QStringLiteral("Saved.pdf");
const auto formerCopyName = QStringLiteral("Saved before.pdf"); // snapshot that lacks later edits
const auto editedMark = QStringLiteral(" edited");
const auto damageMark = QStringLiteral(" damaged");
const auto passingMark = QStringLiteral(" passing");
const auto damagedName = QStringLiteral("Damaged.pdf");
const auto newVersionName = QStringLiteral("New version.pdf"); // until it is the working copy

Task<bool> haveSameContent(std::shared_ptr<IFile> first, std::shared_ptr<IFile> second)
{
    const auto one = co_await first->openRead();
    const auto other = co_await second->openRead();
    co_await toPool();
    qint64 rest = one->size();
    if (rest != other->size())
        co_return false;
    while (rest > 0) { // counts the bytes, because a read error must not be taken for the end of the file
        const auto block = one->read(1 << 18);
        if (block.isEmpty() || block != other->read(block.size()))
            co_return false;
        rest -= block.size();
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
Task<bool> hasEnd(std::shared_ptr<IFile> file)
{
    constexpr qint64 endSize = 1 << 16;
    const auto content = co_await file->openRead();
    co_await toPool();
    content->seek(std::max<qint64>(0, content->size() - endSize));
    const auto end = content->read(endSize).toStdString();
    const auto mark = end.rfind("%%EOF");
    const bool isLast = mark != std::string::npos && end.find(" obj", mark) == std::string::npos;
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
    _hasEndedProgram = co_await _directory->exists(openingMark);
    if (!_scratchFile)
        co_return false;
    const bool isNoted = co_await readNote();
    if (!isNoted || _hasEdits) // otherwise, no edit was being written
        co_await _pdfService->cutTornChanges(_scratchFile);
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
        if (!isUpToDate && _isSavedInPassing) {
            isUpToDate = co_await isSource(source);
            _hasEdits |= !isUpToDate; // the file was replaced by one without the changes that the user had saved
        }
        if (co_await isCutShort()) {
            co_await setAside();
            _scratchFile = nullptr;
            isUpToDate = false;
        } else if (!isUpToDate && _hasEdits) {
            if (co_await isSavedIn(source))
                _hasEdits = false; // the edits were saved right before a crash
            else if (co_await isSource(source))
                isUpToDate = true;
            else
                co_return false;
        } else if (!isUpToDate && co_await isLastCopy(source)
            && !co_await isSource(source)) { // The source was truncated after it was copied. (Some files never had an
                                             // end marker, but their content is
            // unchanged.)
            co_return false;
        }
    }
    if (!isUpToDate) {
        Guard::isValid(source != nullptr, QStringLiteral("The file is not available, and there is no copy of it."));
        const auto copy = co_await _directory->addCopy(source, newVersionName);
        if (_scratchFile && _sourceDate.isValid()) // otherwise, the old copy may be incomplete on the disk
            co_await keepAsOldVersion();
        co_await _directory->remove(noteFileName); // belongs to the old version, like the thumbnails
        co_await _directory->deleteAny(QStringLiteral("*.jpg"));
        _sourceHash.clear();
        _isDamageKnown = false;
        _isSavedInPassing = false;
        co_await copy->rename(fileName);
        _scratchFile = copy;
    }
    if (_scratchFile->isReadOnly())
        co_await _scratchFile->setReadOnlyProperty(false);
    _sourceDate = sourceDate;
    _sourceSize = sourceSize;
    _isSettled = false;
    co_return true;
}

Task<> DocumentScratch::adopt(std::shared_ptr<IFile> file)
{
    if (!QFile::rename(file->path(), _directory->path() + u'/' + fileName))
        throw StorageError(QStringLiteral("“%1” cannot be moved.").arg(file->path()));
    co_await initializeScratchFileFromScratchDir();
    co_await noteEdits(true);
}

// Whether the working copy is truncated: it is smaller than noted, and has no end marker.
Task<bool> DocumentScratch::isCutShort()
{
    const auto size = qint64(co_await _scratchFile->getSize());
    co_return (size == 0 || size < _notedSize) && !co_await hasEnd(_scratchFile);
}

Task<bool> DocumentScratch::isLastCopy(std::shared_ptr<IFile> source) const
{
    co_return co_await hasEnd(_scratchFile) && !co_await hasEnd(source);
}

Task<> DocumentScratch::setAside()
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
        const auto whole = co_await _directory->getFile(wholeCopyName);
        co_return whole&& co_await haveSameContent(source, whole);
    } catch (const StorageError&) {
        Logger::write(std::current_exception(), true);
        co_return false; // keeps the edits, because the file cannot be compared
    }
}

Task<bool> DocumentScratch::isSource(std::shared_ptr<IFile> file)
{
    const auto known = _sourceHash.isEmpty() ? co_await hashOf(_scratchFile) : _sourceHash;
    const auto hash = co_await hashOf(file);
    if (hash == known)
        co_return true;
    const auto former = co_await _directory->getFile(formerCopyName);
    if (!former || co_await hashOf(former) != hash)
        co_return false;
    _sourceHash = hash; // the program has crashed after the save, before this was noted
    co_return true;
}

Task<> DocumentScratch::settle()
{
    if (_isSettled)
        co_return;
    co_await _scratchFile->sync();
    co_await noteSource(_sourceDate, _hasEdits);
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
    _notedSize = note.section(u' ', 1, 1).toLongLong();
    const auto hash = note.section(u' ', 2, 2);
    _sourceHash = hash == editedMark.trimmed() ? QString() : hash; // older versions omitted an empty hash
    _sourceSize = note.section(u' ', 3, 3).toLongLong();
    _isDamageKnown = note.contains(damageMark);
    _isSavedInPassing = note.contains(passingMark);
    co_return true;
}

Task<> DocumentScratch::noteSource(QDateTime date, bool hasEdits)
{
    if (!_takeover.isEmpty())
        co_return;
    const auto file = co_await _directory->createFile(noteFileName, CollisionOption::OpenIfExists);
    const auto size = _scratchFile ? co_await _scratchFile->getSize() : 0;
    // Older versions of the program also read this file. They expect the hash as the third word, even if it is empty,
    // and " edited" at the end.
    auto note = date.toString(Qt::ISODateWithMs) + u' ' + QString::number(size) + u' ' + _sourceHash + u' '
        + QString::number(_sourceSize);
    if (_isDamageKnown)
        note += damageMark;
    if (_isSavedInPassing)
        note += passingMark;
    co_await file->writeText(hasEdits ? note + editedMark : note);
    _sourceDate = date;
    _hasEdits = hasEdits;
    _isSettled = true;
    co_await dropWholeCopy();
}

Task<> DocumentScratch::noteSaved(std::shared_ptr<IFile> source, QDateTime date, bool hasEdits, bool isDamageKnown)
{
    _isDamageKnown = isDamageKnown;
    _sourceSize = qint64(co_await source->getSize());
    _sourceHash = co_await hashOf(source);
    co_await toPool();
    const QFileInfo file(source->path());
    const auto place = QString(file.canonicalPath() + u'/');
    const bool isInPassing = isPassing(file.path()) || place.startsWith(QDir::temp().canonicalPath() + u'/');
    co_await toUi();
    _isSavedInPassing = isInPassing;
    co_await noteSource(date, hasEdits);
}

Task<> DocumentScratch::dropWholeCopy()
{
    if (!_mayHaveWholeCopy || !_takeover.isEmpty())
        co_return;
    co_await _directory->remove(wholeCopyName);
    co_await _directory->remove(formerCopyName);
    _mayHaveWholeCopy = false;
}

Task<> DocumentScratch::noteEdits(bool hasEdits)
{
    const auto whole = hasEdits && _mayHaveWholeCopy ? co_await _directory->getFile(wholeCopyName) : nullptr;
    if (whole) // the user's file may have this content, or get it soon, but not the new edits
        co_await whole->rename(formerCopyName);
    if (hasEdits == _hasEdits && _isSettled)
        co_return;
    if (hasEdits && _sourceHash.isEmpty() && _sourceDate.isValid())
        _sourceHash = co_await hashOf(_scratchFile); // before the first edit changes the working copy
    // Otherwise, the note would create a deleted folder again, without a working copy.
    if (co_await _directory->exists(fileName))
        co_await noteSource(_sourceDate, hasEdits);
}

void DocumentScratch::leaveSource()
{
    _sourceDate = {};
    _sourceHash.clear();
    _isDamageKnown = false;
    _hasEdits = true;
    _isSettled = false;
}

Task<std::shared_ptr<IPdfDocument>> DocumentScratch::openPdfFromScratch()
{
    Guard::isNotNull(_scratchFile, "Scratch file cannot be null");
    const bool isAsCopied = !_hasEdits && _sourceHash.isEmpty(); // the first edit, save or repair sets the hash
    co_await toPool();
    QFile copied(_scratchFile->path());
    copied.open(QIODevice::ReadOnly);
    const auto document = co_await _pdfService->open(_scratchFile, true, isAsCopied);
    // Opening has replaced a damaged working copy with a repaired one. The hash must still match the source, so it is
    // calculated from the damaged one.
    if (isAsCopied && qint64(co_await _scratchFile->getSize()) != copied.size()) {
        const auto hash = hashOf(copied);
        co_await toUi();
        _sourceHash = hash;
    }
    co_return document;
}

Task<> DocumentScratch::tryOpening(std::function<Task<>()> opening)
{
    const auto mark = [this]() -> Task<> {
        co_await _directory->createFile(openingMark, CollisionOption::OpenIfExists);
    };
    if (!std::exchange(_isMarked, true))
        co_await withLoggedFailure(mark());
    std::exception_ptr failure;
    try {
        co_await opening();
        co_return;
    } catch (...) {
        failure = std::current_exception();
    }
    co_await noteHarmless();
    std::rethrow_exception(failure);
}

Task<> DocumentScratch::noteHarmless()
{
    if (!std::exchange(_isMarked, false))
        co_return;
    _hasEndedProgram = false;
    const auto unmark = [this]() -> Task<> { co_await _directory->remove(openingMark); };
    co_await withLoggedFailure(unmark());
}

Task<std::unique_ptr<QIODevice>> DocumentScratch::openWhole(std::shared_ptr<IPdfDocument> document, bool isOptimized)
{
    co_await withLoggedFailure(dropWholeCopy()); // left by a failed save, maybe because the disk was full
    try {
        if (!_takeover.isEmpty())
            throw StorageError(_takeover);
        const auto whole = co_await _directory->createFile(wholeCopyName, CollisionOption::ReplaceExisting);
        _mayHaveWholeCopy = true;
        auto content = co_await whole->openWrite();
        co_await document->writeTo(*content, isOptimized);
        if (!content->seek(0)) // also flushes the write buffer
            throw StorageError(content->errorString());
        co_return content;
    } catch (const StorageError&) {
        Logger::write(std::current_exception(), true);
    }
    co_await withLoggedFailure(dropWholeCopy()); // an incomplete snapshot would take the space that edits need
    // This disk is full, so the snapshot is kept in memory. The disk of the user's file may still have space.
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
    if (!_takeover.isEmpty())
        co_return;
    co_await _directory->rename(newKey);
    _scratchFile = co_await _directory->getFile(fileName);
    _key = std::move(newKey);
}

Task<std::shared_ptr<IFile>> DocumentScratch::findOldVersion() const
{
    return _directory->getFile(oldVersionName);
}

// Keeps the working copy as the old version. If there already is an old version, keeps that one, because the user has
// not seen the later ones.
Task<> DocumentScratch::keepAsOldVersion()
{
    if (!co_await _directory->exists(oldVersionName))
        co_await _scratchFile->rename(oldVersionName);
}

Task<> DocumentScratch::dispose(bool isKept)
{
    if (!_takeover.isEmpty())
        co_return;
    co_await noteHarmless();
    co_await dropWholeCopy();
    if (isKept)
        co_await keepAsOldVersion();
    _scratchFile = nullptr;
    co_await _directory->remove(fileName);
    co_await _directory->remove(noteFileName);
}
