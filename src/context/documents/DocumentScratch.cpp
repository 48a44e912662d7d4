#include <context/documents/DocumentScratch.h>

#include <document/PageStructureArgs.h>
#include <framework/Guard.h>

namespace {

const auto sourceDateFileName = QStringLiteral("Source date.txt");

}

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
    co_return _scratchFile != nullptr;
}

Task<bool> DocumentScratch::initialize(std::shared_ptr<IFile> source, bool hasEdits)
{
    const auto sourceDate = co_await source->getDateModified();
    if (!co_await initializeScratchFileFromScratchDir()) {
        // Under another name until it is whole: what a crash leaves must not pass for the working copy.
        const auto copy = co_await _directory->createFile("Incoming.pdf", CollisionOption::ReplaceExisting);
        co_await source->copyTo(copy);
        co_await copy->rename(fileName);
        _scratchFile = copy;
    } else if (!co_await isCopyOf(sourceDate)) {
        if (hasEdits)
            co_return false;
        co_await source->copyTo(_scratchFile);
    }
    if (_scratchFile->isReadOnly())
        co_await _scratchFile->setReadOnlyProperty(false);
    co_await noteSourceDate(sourceDate);
    co_return true;
}

Task<bool> DocumentScratch::isCopyOf(QDateTime sourceDate) const
{
    const auto note = co_await _directory->getFile(sourceDateFileName);
    if (!note)
        co_return sourceDate <= co_await _scratchFile->getDateModified();
    co_return co_await note->readText() == sourceDate.toString(Qt::ISODateWithMs);
}

Task<> DocumentScratch::noteSourceDate(QDateTime date)
{
    const auto note = co_await _directory->createFile(sourceDateFileName, CollisionOption::OpenIfExists);
    co_await note->writeText(date.toString(Qt::ISODateWithMs));
}

Task<std::shared_ptr<IPdfDocument>> DocumentScratch::openPdfFromScratch()
{
    Guard::isNotNull(_scratchFile, "Scratch file cannot be null");
    return _pdfService->open(_scratchFile, true);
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

Task<std::shared_ptr<IFile>> DocumentScratch::createTrimmedCopy(
    std::vector<quint32> droppedPages, QString password, bool isOptimized)
{
    const auto copy = co_await _directory->createFile("Trimmed.pdf", CollisionOption::ReplaceExisting);
    co_await _scratchFile->copyTo(copy);
    const auto document = co_await openCopy(copy, password);
    co_await toPool();
    document->deletePages(PagesDeleteArgs(std::move(droppedPages)));
    co_await document->save(std::stop_token(), isOptimized);
    document->dispose();
    co_return copy;
}

Task<> DocumentScratch::rename(QString newKey)
{
    co_await _directory->rename(newKey);
    _scratchFile = co_await _directory->getFile(fileName);
    _key = std::move(newKey);
}

Task<> DocumentScratch::dispose()
{
    _scratchFile = nullptr;
    co_await _directory->remove(fileName);
    co_await _directory->remove(sourceDateFileName);
}
