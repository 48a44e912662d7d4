#include <context/AppContext.h>
#include <document/IPdfService.h>

namespace {

// Text file in the thumbnail folder of a document. Contains the modification date that the PDF file had when its
// thumbnails were created. If the PDF file now has another date, even an older one, the thumbnails are outdated.
const auto thumbnailDateName = QStringLiteral("Pictures.txt");

QString dateText(const QDateTime& date)
{
    return date.toString(Qt::ISODateWithMs);
}

Task<QString> readThumbnailDate(std::shared_ptr<IDirectory> directory)
{
    const auto dateFile = co_await directory->getFile(thumbnailDateName);
    co_return dateFile ? co_await dateFile->readText() : QString();
}

// Call this before `ThumbCache::lock`, because it may take long if the disk does not respond, and all documents share
// that lock.
Task<QDateTime> modificationDateOf(std::shared_ptr<IFileService> files, QString key)
{
    const auto file = co_await files->getFile(key);
    co_return file ? co_await file->getDateModified() : QDateTime();
}

} // namespace

Task<std::shared_ptr<IDirectory>> AppContext::openScratchDirectory()
{
    return _localStorage->createOrOpenDirectory("Scratch");
}

Task<QByteArray> AppContext::createThumbnail(
    std::shared_ptr<IFile> file, quint32 pageNumber, quint32 width, quint32 height, std::stop_token token)
{
    throwIfCancellationRequested(token);
    const auto document = co_await _services.pdfService->open(file, false);
    const ScopedRelease disposal([document] { document->dispose(); });
    if (document->isPasswordProtected())
        throw AccessDeniedError(QStringLiteral("Password protected"));
    co_return co_await createThumbnail(document, pageNumber, width, height, token);
}

Task<QByteArray> AppContext::createThumbnail(
    std::shared_ptr<IPdfDocument> document, quint32 pageNumber, quint32 width, quint32 height, std::stop_token token)
{
    co_await toPool();
    throwIfCancellationRequested(token);
    if (document->isDisposed())
        co_return QByteArray();
    document->initialize();
    if (pageNumber > document->pageCount())
        co_return QByteArray();
    co_return co_await document->renderThumbnail(pageNumber, width, height, token);
}

// The following functions use the same cache files as `ThumbCache` does for open documents. There is one file
// per page, regardless of the requested size.

Task<QByteArray> AppContext::cachedThumbnailRead(
    QString key, quint32 pageNumber, quint32, quint32, std::stop_token token)
{
    const auto scratch = co_await openScratchDirectory();
    const auto date = co_await modificationDateOf(_services.fileService, key);
    const auto thumbLock = co_await ThumbCache::lock(pageNumber, token);
    const auto directory = co_await scratch->createOrOpenDirectory(key);
    const auto thumbnail = co_await directory->getFile(ThumbCache::createCacheId(pageNumber));
    if (thumbnail && date.isValid()) {
        const auto thumbnailDate = co_await readThumbnailDate(directory);
        if (thumbnailDate.isEmpty() ? co_await thumbnail->getDateModified() < date : thumbnailDate != dateText(date))
            co_return QByteArray(); // the file has changed, and may be password-protected now
    }
    co_return co_await ThumbCache::readThumb(directory, pageNumber);
}

Task<> AppContext::cachedThumbnailWrite(
    QByteArray thumbnail, QString key, quint32 pageNumber, quint32, quint32, std::stop_token token)
{
    const auto scratch = co_await openScratchDirectory();
    const auto date = co_await modificationDateOf(_services.fileService, key);
    const auto thumbLock = co_await ThumbCache::lock(pageNumber, token);
    const auto directory = co_await scratch->createOrOpenDirectory(key);
    if (date.isValid()) {
        const auto fileDate = dateText(date);
        if (fileDate != co_await readThumbnailDate(directory)) {
            co_await directory->deleteAny("*.jpg");
            const auto dateFile = co_await directory->createFile(thumbnailDateName, CollisionOption::OpenIfExists);
            co_await dateFile->writeText(fileDate);
        }
    }
    co_await ThumbCache::writeThumb(directory, pageNumber, std::move(thumbnail));
}
