#include <pdf/PdfRuduDocument.h>

#include <engine/ElementBuilder.h>
#include <engine/ElementWriter.h>
#include <engine/PageImport.h>
#include <framework/Collections.h>
#include <framework/Guard.h>
#include <framework/Logger.h>
#include <pdf/PageBackground.h>

namespace {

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

using Engine = std::shared_ptr<rudu::PDFDoc>;

// A document from which pages are copied.
struct BuildSource {
    std::shared_ptr<PdfRuduDocument> document;
    Engine engine;
    std::vector<int> numbers; // page numbers, in the order in which they are needed
    bool isClean = false;
};

std::vector<BuildSource> sourcesOf(const BuildDocumentsData& data)
{
    std::vector<BuildSource> sources;
    for (const BuildRun& run : data.runs) {
        const auto document = std::dynamic_pointer_cast<PdfRuduDocument>(run.pdfDocument);
        if (!document)
            continue;
        auto source = std::ranges::find(sources, document, &BuildSource::document);
        if (source == sources.end())
            source = sources.insert(source, {document, document->ruduDocument(), {}});
        for (const BuildPageData& page : run.pages)
            source->numbers.push_back(int(page.pageNumber));
    }
    return sources;
}

// Called after copying from this source has failed. Replaces the source by a copy without unreferenced objects, from
// which copying may succeed. Throws if this was already done.
void cleanUp(BuildSource& source)
{
    const char* const text = source.isClean ? "Catastrophic failure while importing pages from Title:%1 with %2 pages."
                                            : "Failed while importing pages from Title:%1 with %2 pages.";
    Logger::write(std::current_exception(), false,
        QString::fromUtf8(text).arg(source.document->title()).arg(source.numbers.size()));
    if (source.isClean)
        throw;
    source.engine = rudu::PDFDoc::open(source.engine->saveToBuffer(rudu::Compaction::On));
    source.isClean = true;
}

// Copies all pages. Returns false if a source had to be cleaned up. In this case, the target is incomplete.
bool copyPages(const Engine& target, const BuildDocumentsData& data, std::vector<BuildSource>& sources,
    const std::function<void()>& pageCopied)
{
    std::vector<std::unique_ptr<rudu::PageImport>> imports;
    const auto attempt = [&](BuildSource& source, const auto& work) {
        try {
            work();
            return true;
        } catch (...) {
            cleanUp(source);
            return false;
        }
    };
    for (BuildSource& source : sources) {
        const auto begin = [&] {
            imports.push_back(std::make_unique<rudu::PageImport>(source.engine, target, source.numbers));
        };
        if (!attempt(source, begin))
            return false;
    }
    for (const BuildRun& run : data.runs) {
        const int index = findIndex(sources, [&](const auto& source) { return source.document == run.pdfDocument; });
        for (std::size_t i = 0; index >= 0 && i < run.pages.size(); ++i) {
            const auto copy = [&] {
                rudu::Page page = imports[index]->copyNext();
                page.setRotation(rotate(page.rotation(), run.pages[i].rotation, RotationDirection::Clockwise));
                target->appendPage(page);
            };
            if (!attempt(sources[index], copy))
                return false;
            pageCopied();
        }
    }
    for (std::size_t i = 0; i < sources.size(); ++i)
        if (!attempt(sources[i], [&] { imports[i]->finish(); }))
            return false;
    return true;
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

PdfRuduDocument::Ptr PdfRuduDocument::createFromImage(const QByteArray& image, Angle rotation, const QString& producer,
    const QString& author, const QString& title, quint32 pageCount)
{
    Guard::isPositive(pageCount, "pageCount");
    const auto engine = createRuduDocument(producer, author, title);
    for (rudu::Element& sheet : rudu::ElementBuilder(*engine).createImagePages(image)) {
        const Matrix2D rotatedTransform = sheet.state.transform * Matrix2D::createRotation(rotation);
        const Rectangle2D box = Rectangle2D(0, 0, 1, 1).transform(rotatedTransform).bounds();
        sheet.state.transform = rotatedTransform * Matrix2D::createTranslation({-box.minX(), -box.minY()});
        for (quint32 i = 0; i < pageCount; ++i) {
            const rudu::Page page = engine->createPage({0, 0, box.width(), box.height()});
            rudu::ElementWriter writer(*engine);
            writer.write(sheet);
            writer.finishOn(page);
            engine->appendPage(page);
        }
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
    const quint32 total = buildData.pageCount();
    quint32 merged = 0;
    double lastReported = -1;
    const auto onPageCopied = [&] {
        throwIfCancellationRequested(token);
        const double progress = 100.0 * ++merged / total;
        if (progress <= lastReported + 1)
            return;
        report(progress);
        lastReported = progress;
    };
    auto sources = sourcesOf(buildData);
    for (;;) {
        throwIfCancellationRequested(token);
        const auto engine = createRuduDocument(producer, author, title);
        merged = 0;
        if (!copyPages(engine, buildData, sources, onPageCopied))
            continue;
        report(100);
        co_return create(engine);
    }
}
