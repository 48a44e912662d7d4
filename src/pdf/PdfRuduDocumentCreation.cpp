#include <pdf/PdfRuduDocument.h>

#include <engine/ElementBuilder.h>
#include <engine/ElementWriter.h>
#include <framework/Guard.h>
#include <framework/Logger.h>
#include <pdf/PageBackground.h>

namespace {

constexpr double pointsPerPixel = 72.0 / 96;

std::shared_ptr<rudu::PDFDoc> createRuduDocument(const QString& producer, const QString& author, const QString& title)
{
    auto engine = rudu::PDFDoc::create();
    const QDateTime now = QDateTime::currentDateTimeUtc();
    engine->setInfo("Author", author);
    engine->setInfo("Title", title);
    engine->setInfo("CreationDate", now);
    engine->setInfo("ModDate", now);
    engine->setInfo("Creator", producer);
    engine->setInfo("Producer", producer);
    return engine;
}

// The run's pages as pages of the new document, without a place yet. A source that the engine cannot copy from is tried
// again as it looks after a save, without what nothing leads to.
std::vector<rudu::Page> importRun(rudu::PDFDoc& target, const PdfRuduDocument& source, const std::vector<int>& numbers)
{
    const auto log = [&](const char* text) {
        Logger::write(std::current_exception(), false, QString::fromUtf8(text).arg(source.title()).arg(numbers.size()));
    };
    const auto engine = source.ruduDocument();
    try {
        return target.importPages(*engine, numbers, true);
    } catch (...) {
        log("Failed while importing pages from Title:%1 with %2 pages.");
    }
    try {
        const auto clean = rudu::PDFDoc::open(engine->saveToBuffer(rudu::Unused::Remove));
        return target.importPages(*clean, numbers, true);
    } catch (...) {
        log("Catastrophic failure while importing pages from Title:%1 with %2 pages.");
        throw;
    }
}

} // namespace

PdfRuduDocument::Ptr PdfRuduDocument::createNew(const QString& producer, const QString& author, const QString& title,
    quint32 pageCount, const PaperSize& size, ColorComponents background, const std::vector<IVectorElement2D>& pattern)
{
    const auto engine = createRuduDocument(producer, author, title);
    for (quint32 i = 0; i < pageCount; ++i)
        engine->appendPage(RuduExtensions::createPage(*engine, size, background, pattern));
    return create(engine);
}

PdfRuduDocument::Ptr PdfRuduDocument::createFromImage(
    const QByteArray& image, const QString& producer, const QString& author, const QString& title, quint32 pageCount)
{
    Guard::isPositive(pageCount, "pageCount");
    const auto engine = createRuduDocument(producer, author, title);
    rudu::Element picture = rudu::ElementBuilder(*engine).createImage(image);
    const Rectangle2D box(0, 0, picture.image.width() * pointsPerPixel, picture.image.height() * pointsPerPixel);
    picture.state.transform = Matrix2D::createScale(box.width(), box.height());
    for (quint32 i = 0; i < pageCount; ++i) {
        const rudu::Page page = engine->createPage(box);
        rudu::ElementWriter writer(*engine);
        writer.write(picture);
        writer.finishOn(page);
        engine->appendPage(page);
    }
    return create(engine);
}

Task<PdfRuduDocument::Ptr> PdfRuduDocument::buildDocument(QString producer, QString author, QString title,
    BuildDocumentsData buildData, std::stop_token token, std::function<void(double)> percentComplete)
{
    co_await toPool();
    const auto report = [&](double percent) {
        if (percentComplete)
            percentComplete(percent);
    };
    const auto engine = createRuduDocument(producer, author, title);
    const quint32 total = buildData.pageCount();
    quint32 merged = 0;
    double lastReported = -1;
    for (const BuildRun& run : buildData.runs) {
        throwIfCancellationRequested(token);
        const auto source = std::dynamic_pointer_cast<PdfRuduDocument>(run.pdfDocument);
        if (!source)
            continue;
        std::vector<int> numbers;
        for (const BuildPageData& page : run.pages)
            numbers.push_back(int(page.pageNumber));
        std::vector<rudu::Page> pages = importRun(*engine, *source, numbers);
        for (std::size_t i = 0; i < pages.size(); ++i) {
            throwIfCancellationRequested(token);
            pages[i].setRotation(rotate(pages[i].rotation(), run.pages[i].rotation, RotationDirection::Clockwise));
            engine->appendPage(pages[i]);
            const double progress = 100.0 * ++merged / total;
            if (progress > lastReported + 1) {
                report(progress);
                lastReported = progress;
            }
        }
    }
    throwIfCancellationRequested(token);
    report(100);
    co_return create(engine);
}
