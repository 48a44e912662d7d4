#include "ScannedBook.h"

#include <engine/PDFRasterizer.h>
#include <engine/TextExtractor.h>

#include <atomic>
#include <benchmark/benchmark.h>
#include <framework/Memory.h>
#include <fstream>
#include <mupdf/fitz.h>
#include <mupdf/pdf.h>
#include <QFile>
#include <thread>

// Compares the engine with direct calls of MuPDF. The documents are generated, unless the environment variables
// BENCH_HEAVY, BENCH_LONG, BENCH_BOOK and BENCH_SCAN contain paths of PDF files.

using namespace rudu;

namespace {

// Pseudorandom numbers that are the same in each run.
class Numbers {
public:
    int upTo(int limit)
    {
        _state = _state * 1664525 + 1013904223;
        return int((_state >> 8) % quint32(limit));
    }
    QByteArray text(int limit) { return QByteArray::number(upTo(limit)) + ' '; }

private:
    quint32 _state = 1;
};

QByteArray textPage(Numbers& numbers)
{
    static const QByteArrayList words =
        QByteArray("the pen writes on paper while a reader turns some pages and looks for "
                   "what was said about ink notes forms lines colours and shapes")
            .split(' ');
    QByteArray content = "BT /F 10 Tf 12 TL 60 740 Td ";
    for (int line = 0; line < 55; ++line) {
        content += '(';
        for (int word = 0; word < 14; ++word)
            content += words[numbers.upTo(int(words.size()))] + ' ';
        content += ") ' ";
    }
    return content + "ET";
}

constexpr Rectangle2D mapSheet(0, 0, 1191, 842);

// Returns a city map with winding streets, and with transparent houses.
QByteArray mapPage(Numbers& numbers)
{
    QByteArray content = "0.4 0.4 0.6 RG /G gs\n";
    for (int i = 0; i < 130'000; ++i) {
        const int x = numbers.upTo(int(mapSheet.width()));
        const int y = numbers.upTo(int(mapSheet.height()));
        const auto near = [&] {
            return QByteArray::number(x + numbers.upTo(8)) + ' ' + QByteArray::number(y + numbers.upTo(8)) + ' ';
        };
        if (i % 3 == 0)
            content += "0.8 0." + numbers.text(10) + "0.5 rg " + near() + numbers.text(8) + numbers.text(8) + "re f\n";
        else
            content += "0." + numbers.text(20) + "w " + near() + "m " + near() + near() + near() + "c S\n";
    }
    return content;
}

std::shared_ptr<PDFDoc> makeDocument(
    int pageCount, QByteArray (*makeContent)(Numbers&), const Rectangle2D& sheet = {0, 0, 612, 792})
{
    Numbers numbers;
    const auto document = PDFDoc::create();
    Obj font = document->createObject(NewDict());
    font.put("Type", Name{"Font"});
    font.put("Subtype", Name{"Type1"});
    font.put("BaseFont", Name{"Times-Roman"});
    Obj resources = document->createObject(NewDict());
    resources.put("Font", NewDict()).put("F", font);
    resources.put("ExtGState", NewDict()).put("G", NewDict()).put("ca", 0.5);
    for (int i = 0; i < pageCount; ++i) {
        const Page page = document->createPage(sheet);
        page.obj().put("Resources", resources);
        page.obj().put("Contents", document->createStream(makeContent(numbers)));
        document->appendPage(page);
    }
    return document;
}

template <class F> QByteArray fileOr(const char* variable, F make)
{
    QFile file(qEnvironmentVariable(variable));
    return file.open(QIODevice::ReadOnly) ? file.readAll() : make();
}

QByteArray fileOr(const char* variable, int pageCount, QByteArray (*makeContent)(Numbers&))
{
    return fileOr(variable, [&] { return makeDocument(pageCount, makeContent)->saveToBuffer(); });
}

const QByteArray& heavyFile()
{
    static const QByteArray file =
        fileOr("BENCH_HEAVY", [] { return makeDocument(1, mapPage, mapSheet)->saveToBuffer(); });
    return file;
}

const QByteArray& longFile()
{
    static const QByteArray file = fileOr("BENCH_LONG", 5000, textPage);
    return file;
}

const QByteArray& bookFile()
{
    static const QByteArray file = fileOr("BENCH_BOOK", 350, textPage);
    return file;
}

const QByteArray& scannedFile()
{
    static const QByteArray file = fileOr("BENCH_SCAN", [] { return scannedBook(30); });
    return file;
}

double memoryInMb()
{
    returnFreeMemory();
    std::ifstream file("/proc/self/statm");
    double all = 0;
    double resident = 0;
    file >> all >> resident;
    return resident * 4096 / 1e6;
}

// Calls MuPDF directly, as its documentation recommends, for comparison with the engine.
struct Bare {
    const bool isOnOneCore = qputenv("OPJ_NUM_THREADS", "1"); // for OpenJPEG, which otherwise uses all cores
    fz_context* context = fz_new_context(nullptr, nullptr, FZ_STORE_DEFAULT);
    fz_stream* stream;
    pdf_document* pdf;

    explicit Bare(const QByteArray& file)
        : stream(fz_open_memory(
              context, reinterpret_cast<const unsigned char*>(file.constData()), std::size_t(file.size()))),
          pdf(pdf_open_document_with_stream(context, stream))
    {
    }
    ~Bare()
    {
        pdf_drop_document(context, pdf);
        fz_drop_stream(context, stream);
        fz_drop_context(context);
        qputenv("OPJ_NUM_THREADS", "ALL_CPUS");
    }
    Bare(const Bare&) = delete;
    Bare& operator=(const Bare&) = delete;

    void draw(fz_page* page, float scale) const
    {
        fz_drop_pixmap(
            context, fz_new_pixmap_from_page(context, page, fz_scale(scale, scale), fz_device_bgr(context), 0));
    }
};

void drawWhole(const Page& page, double scale)
{
    const Rectangle2D box = page.cropBox();
    const int width = int(box.width() * scale);
    const int height = int(box.height() * scale);
    std::vector<uchar> pixels(std::size_t(width) * std::size_t(height) * 4, 0xFF);
    PDFRasterizer().rasterize(page, pixels.data(), width, height, width * 4,
        Matrix2D::createTranslation(-box.bottomLeft()) * Matrix2D::createScale(scale), box);
}

// Draws the page in tiles of 512 pixels, as the viewer does.
void drawInTiles(const Page& page, double scale, int threadCount)
{
    constexpr int side = 512;
    const Rectangle2D box = page.cropBox();
    const int columns = int(std::ceil(box.width() * scale / side));
    const int rows = int(std::ceil(box.height() * scale / side));
    std::atomic<int> next = 0;
    const auto work = [&] {
        PDFRasterizer rasterizer;
        std::vector<uchar> pixels(std::size_t(side) * side * 4);
        for (int cell = next++; cell < columns * rows; cell = next++) {
            std::ranges::fill(pixels, 0xFF);
            const Point2D corner(
                box.minX() + cell % columns * side / scale, box.minY() + cell / columns * side / scale);
            rasterizer.rasterize(page, pixels.data(), side, side, side * 4,
                Matrix2D::createTranslation(-corner) * Matrix2D::createScale(scale),
                Rectangle2D::from(corner, side / scale, side / scale));
        }
    };
    std::vector<std::jthread> threads;
    for (int i = 1; i < threadCount; ++i)
        threads.emplace_back(work);
    work();
}

void openAndDrawFirstPage(benchmark::State& state)
{
    longFile(); // generated before the measurement starts
    for (auto _ : state)
        drawWhole(PDFDoc::open(longFile())->page(1), 1.5);
}
BENCHMARK(openAndDrawFirstPage)->Unit(benchmark::kMillisecond);

void openAndDrawFirstPageBare(benchmark::State& state)
{
    for (auto _ : state) {
        const Bare bare(longFile());
        fz_page* const page = &pdf_load_page(bare.context, bare.pdf, 0)->super;
        bare.draw(page, 1.5F);
        fz_drop_page(bare.context, page);
    }
}
BENCHMARK(openAndDrawFirstPageBare)->Unit(benchmark::kMillisecond);

// Measures reading and drawing a page for the first time, but not opening the document.
void heavyPageAtFourTimesItsSize(benchmark::State& state)
{
    heavyFile();
    for (auto _ : state) {
        state.PauseTiming();
        const auto document = PDFDoc::open(heavyFile());
        state.ResumeTiming();
        drawInTiles(document->page(1), 4, int(state.range(0)));
    }
}
BENCHMARK(heavyPageAtFourTimesItsSize)
    ->ArgName("threads")
    ->Arg(1)
    ->Arg(8)
    ->Unit(benchmark::kMillisecond)
    ->MeasureProcessCPUTime()
    ->UseRealTime();

// Measures drawing a page that was read before, as while zooming and scrolling.
void heavyPageAgain(benchmark::State& state)
{
    const auto document = PDFDoc::open(heavyFile());
    drawWhole(document->page(1), 0.1);
    for (auto _ : state)
        drawInTiles(document->page(1), 4, int(state.range(0)));
}
BENCHMARK(heavyPageAgain)
    ->ArgName("threads")
    ->Arg(1)
    ->Arg(8)
    ->Unit(benchmark::kMillisecond)
    ->MeasureProcessCPUTime()
    ->UseRealTime();

void heavyPageAtFourTimesItsSizeBare(benchmark::State& state)
{
    for (auto _ : state) {
        state.PauseTiming();
        const Bare bare(heavyFile());
        state.ResumeTiming();
        fz_page* const page = &pdf_load_page(bare.context, bare.pdf, 0)->super;
        bare.draw(page, 4);
        fz_drop_page(bare.context, page);
    }
}
BENCHMARK(heavyPageAtFourTimesItsSizeBare)->Unit(benchmark::kMillisecond)->UseRealTime();

// Opens several scanned books one after the other, and keeps them open. Draws the first pages of each book like the
// viewer, and measures the memory that remains in use.
template <class Open, class Draw> void openScannedBooks(benchmark::State& state, Open open, Draw draw)
{
    constexpr int shownPages = 12;
    std::vector<decltype(open())> books;
    const double before = scannedFile().isEmpty() ? 0 : memoryInMb();
    for (auto _ : state) {
        books.push_back(open());
        for (int number = 1; number <= shownPages; ++number)
            draw(*books.back(), number);
    }
    state.counters["MB for each"] = (memoryInMb() - before) / double(books.size());
}

void scannedBooks(benchmark::State& state)
{
    openScannedBooks(
        state, [] { return PDFDoc::open(scannedFile()); },
        [](const PDFDoc& book, int number) { drawWhole(book.page(number), 1.3); });
}
BENCHMARK(scannedBooks)->Iterations(6)->MeasureProcessCPUTime()->Unit(benchmark::kMillisecond);

void scannedBooksBare(benchmark::State& state)
{
    openScannedBooks(
        state, [] { return std::make_unique<Bare>(scannedFile()); },
        [](const Bare& bare, int number) {
            fz_page* const page = &pdf_load_page(bare.context, bare.pdf, number - 1)->super;
            bare.draw(page, 1.3F);
            fz_drop_page(bare.context, page);
        });
}
BENCHMARK(scannedBooksBare)->Iterations(6)->MeasureProcessCPUTime()->Unit(benchmark::kMillisecond);

void textOfABook(benchmark::State& state)
{
    const auto document = PDFDoc::open(bookFile());
    for (auto _ : state)
        for (int number = 1; number <= document->pageCount(); ++number)
            benchmark::DoNotOptimize(TextExtractor(document->page(number)).lines().size());
}
BENCHMARK(textOfABook)->Unit(benchmark::kMillisecond);

void textOfABookBare(benchmark::State& state)
{
    const Bare bare(bookFile());
    for (auto _ : state)
        for (int index = 0; index < pdf_count_pages(bare.context, bare.pdf); ++index) {
            fz_page* const page = &pdf_load_page(bare.context, bare.pdf, index)->super;
            fz_drop_stext_page(bare.context, fz_new_stext_page_from_page(bare.context, page, nullptr));
            fz_drop_page(bare.context, page);
        }
}
BENCHMARK(textOfABookBare)->Unit(benchmark::kMillisecond);

void saveALongDocument(benchmark::State& state)
{
    const auto document = PDFDoc::open(longFile());
    for (auto _ : state)
        benchmark::DoNotOptimize(document->saveToBuffer());
}
BENCHMARK(saveALongDocument)->Unit(benchmark::kMillisecond);

void saveALongDocumentBare(benchmark::State& state)
{
    const Bare bare(longFile());
    pdf_write_options options = pdf_default_write_options;
    options.do_garbage = 1;
    options.do_compress = 1;
    for (auto _ : state) {
        fz_buffer* const buffer = fz_new_buffer(bare.context, 1 << 20);
        fz_output* const output = fz_new_output_with_buffer(bare.context, buffer);
        pdf_write_document(bare.context, bare.pdf, output, &options);
        fz_close_output(bare.context, output);
        fz_drop_output(bare.context, output);
        fz_drop_buffer(bare.context, buffer);
    }
}
BENCHMARK(saveALongDocumentBare)->Unit(benchmark::kMillisecond);

} // namespace

int main(int argc, char** argv)
{
    limitMallocArenas(); // as in the real program, because it affects the memory use
    benchmark::Initialize(&argc, argv);
    benchmark::RunSpecifiedBenchmarks();
}
