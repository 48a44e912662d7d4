#include <pdf/PdfService.h>

#include <document/DocumentExtensions.h>
#include <document/IPdfPage.h>
#include <engine/Library.h>
#include <framework/Guard.h>
#include <framework/ReplaceFile.h>
#include <pdf/PdfRuduDocument.h>
#include <QBuffer>

namespace {

const QString producer = QStringLiteral("Quillmark PDF");

// Forwards the written data to another device. Writing fails after a stop was requested.
class StoppableDevice : public QIODevice {
public:
    StoppableDevice(QIODevice& target, std::stop_token token) : _target(target), _token(std::move(token))
    {
        open(WriteOnly | Unbuffered);
    }

private:
    qint64 readData(char* /*data*/, qint64 /*maxSize*/) override { return -1; }
    qint64 writeData(const char* data, qint64 size) override
    {
        if (_token.stop_requested())
            return -1;
        const qint64 written = _target.write(data, size);
        setErrorString(_target.errorString());
        return written;
    }

    QIODevice& _target;
    const std::stop_token _token;
};

} // namespace

PdfService::PdfService(std::shared_ptr<IPrintManager> printManager) : _printManager(std::move(printManager))
{
    rudu::initialize();
}

std::shared_ptr<IPdfDocument> PdfService::open(std::unique_ptr<QIODevice> stream)
{
    return PdfRuduDocument::create(rudu::PDFDoc::open(std::shared_ptr<QIODevice>(std::move(stream))), _printManager);
}

Task<std::shared_ptr<IPdfDocument>> PdfService::open(std::shared_ptr<IFile> source, bool autoFix, bool isUntrusted)
{
    co_return co_await PdfRuduDocument::open(std::move(source), autoFix, _printManager, isUntrusted);
}

Task<> PdfService::truncateIncompleteUpdate(std::shared_ptr<IFile> workingCopy)
{
    co_await toPool();
    rudu::PDFDoc::truncateIncompleteUpdate(workingCopy->path());
}

Task<> PdfService::createThumbnails(std::shared_ptr<IFile> source, quint32 pageNumber,
    std::vector<Dimensions> dimensions, std::function<Task<std::shared_ptr<IFile>>(Dimensions)> streamDelegate)
{
    Guard::isPositive(pageNumber, "pageNumber");
    Guard::isNotNull(streamDelegate, "streamDelegate");
    const auto document = co_await PdfRuduDocument::open(std::move(source), false, nullptr);
    if (document->isPasswordProtected())
        co_return;
    document->initialize();
    const auto page = document->getPage(pageNumber);
    for (const Dimensions size : dimensions) {
        QBuffer image;
        image.setData(co_await page->renderThumbnail(
            quint32(size.width()), quint32(size.height()), /*includeAnnotations=*/true, /*invertColor=*/false));
        image.open(QIODevice::ReadOnly);
        const auto target = co_await streamDelegate(size);
        co_await target->copyFrom(image);
    }
}

Task<> PdfService::createPdfFromImage(
    std::shared_ptr<IFile> source, QString title, QString author, quint32 pageCount, std::shared_ptr<IFile> target)
{
    const auto properties = co_await source->getImageProperties();
    auto stream = co_await source->openRead();
    co_await toPool();
    const QByteArray image = stream->readAll();
    stream.reset();
    const Angle rotation = rotationOf(properties.orientation);
    const auto document = PdfRuduDocument::createFromImage(image, rotation, producer, author, title, pageCount);
    co_await document->saveAs(std::move(target));
}

Task<> PdfService::createPdf(std::shared_ptr<IFile> target, QString title, QString author, quint32 pageCount,
    PaperSize size, ColorComponents backgroundColor)
{
    co_await toPool();
    const auto document = PdfRuduDocument::createNew(producer, author, title, pageCount, size, backgroundColor, {});
    co_await document->saveAs(std::move(target));
}

Task<> PdfService::createPdf(std::shared_ptr<IFile> target, QString title, QString author, quint32 pageCount,
    PaperSize size, PageOverlayMode backgroundPattern)
{
    co_await toPool();
    const auto graphic = createGraphic(backgroundPattern, size);
    const auto pattern = graphic ? graphic->draw() : std::vector<IVectorElement2D>();
    const auto document = PdfRuduDocument::createNew(producer, author, title, pageCount, size, {}, pattern);
    co_await document->saveAs(std::move(target));
}

Task<> PdfService::buildDocument(std::shared_ptr<IFile> target, QString title, QString author,
    BuildDocumentsData buildData, std::stop_token token, std::function<void(double)> percentComplete)
{
    const auto document = co_await PdfRuduDocument::buildDocument(
        producer, author, title, std::move(buildData), token, std::move(percentComplete));
    const auto write = [&](QIODevice& file) {
        StoppableDevice device(file, token);
        try {
            document->ruduDocument()->write(device);
        } catch (...) {
            throwIfCancellationRequested(token);
            throw;
        }
        // This is the last chance to cancel, because `replaceFile` replaces the old file afterwards.
        throwIfCancellationRequested(token);
    };
    replaceFile(target->path(), write);
}
