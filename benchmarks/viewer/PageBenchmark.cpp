#include "ShownDocument.h"

#include <benchmark/benchmark.h>
#include <drawing/BlobInk.h>
#include <drawing/Conversions.h>
#include <drawing/StrokeSmoother.h>
#include <engine/PDFRasterizer.h>
#include <framework/Memory.h>
#include <QPainter>

// Measures the waiting times of users on a page: until it appears, until it is sharp, and until the ink follows the
// pen.

namespace {

constexpr QSize windowSize(1000, 1400);

// Returns a content stream with one text object per line, like those of word processors.
QByteArray textPage()
{
    QByteArray content;
    for (int y = 740; y > 60; y -= 12)
        content += "BT /F 10 Tf 60 " + QByteArray::number(y)
            + " Td (the pen writes on paper while a reader turns some pages and looks for what was said) Tj ET ";
    return content;
}

void drawWhole(const rudu::Page& page, double scale)
{
    const Rectangle2D box = page.cropBox();
    const int width = int(box.width() * scale);
    const int height = int(box.height() * scale);
    std::vector<uchar> pixels(std::size_t(width) * height * 4, 0xFF);
    rudu::PDFRasterizer().rasterize(page, pixels.data(), width, height, width * 4, Matrix2D::createScale(scale), box);
    benchmark::DoNotOptimize(pixels.data());
}

const PagesFile& longFile()
{
    static const PagesFile file(5000, textPage());
    return file;
}

const PagesFile& heavyFile()
{
    static const PagesFile file(1, mapPage());
    return file;
}

// Measures the time from opening a file until its first page is sharp. Closing the document is not included, because
// users do not wait for it.
void firstSharpPage(benchmark::State& state)
{
    const QString path = longFile().path();
    for (auto _ : state) {
        auto shown = std::make_unique<ShownDocument>(path, windowSize);
        state.PauseTiming();
        shown.reset();
        state.ResumeTiming();
    }
}
BENCHMARK(firstSharpPage)->Unit(benchmark::kMillisecond)->MeasureProcessCPUTime()->UseRealTime();

void firstSharpPageBareEngine(benchmark::State& state)
{
    const QString path = longFile().path();
    for (auto _ : state) {
        auto document = rudu::PDFDoc::open(path);
        drawWhole(document->page(1), windowSize.width() / 612.0);
        state.PauseTiming();
        document.reset();
        state.ResumeTiming();
    }
}
BENCHMARK(firstSharpPageBareEngine)->Unit(benchmark::kMillisecond)->MeasureProcessCPUTime()->UseRealTime();

// Measures how long it takes to render a complex page again at 400 %. The window is as large as the page, so that all
// of it is rendered.
void heavyPageAtFourTimesItsSize(benchmark::State& state)
{
    constexpr double scale = 4;
    ShownDocument shown(heavyFile().path(), QSize(612, 792) * scale, scale);
    for (auto _ : state) {
        state.PauseTiming();
        shown.page().disposeBitmaps(true);
        state.ResumeTiming();
        await(shown.page().render(shown.viewer.layout()->viewport(), true));
    }
}
BENCHMARK(heavyPageAtFourTimesItsSize)->Unit(benchmark::kMillisecond)->MeasureProcessCPUTime()->UseRealTime();

void heavyPageAtFourTimesItsSizeBareEngine(benchmark::State& state)
{
    const auto document = rudu::PDFDoc::open(heavyFile().path());
    // Loads the page before the measurement, because `heavyPageAtFourTimesItsSize` also measures a page that is already
    // loaded.
    drawWhole(document->page(1), 0.1);
    for (auto _ : state)
        drawWhole(document->page(1), 4);
}
BENCHMARK(heavyPageAtFourTimesItsSizeBareEngine)->Unit(benchmark::kMillisecond)->MeasureProcessCPUTime()->UseRealTime();

// Measures the memory that remains in use after documents were closed.
void closedDocuments(benchmark::State& state)
{
    constexpr int count = 6;
    state.counters["MB before"] = memoryInMb();
    for (auto _ : state) {
        std::vector<std::unique_ptr<ShownDocument>> shown;
        for (int i = 0; i < count; ++i)
            shown.push_back(std::make_unique<ShownDocument>(heavyFile().path(), windowSize));
        state.counters["MB open"] = memoryInMb();
        shown.clear();
        await(delay(std::chrono::milliseconds(500)));
        state.counters["MB closed"] = memoryInMb();
        returnFreeMemory();
        state.counters["MB returned"] = memoryInMb();
    }
}
BENCHMARK(closedDocuments)->Iterations(1)->Unit(benchmark::kMillisecond);

// Returns a sample of handwriting with 240 samples per second: small loops that move across the page.
PointerInput sampleAt(int index)
{
    const double t = index * 0.1;
    PointerInput sample;
    sample.type = PointerType::Pen;
    sample.point = {60 + std::fmod(t, 480) + 6 * std::cos(t), 700 - 12 * std::floor(t / 480) + 6 * std::sin(t)};
    sample.pressure = float(0.5 + 0.4 * std::sin(t * 0.3));
    return sample;
}

// Measures the work for one frame during a stroke, including the rendering of the window.
void inkBatch(benchmark::State& state)
{
    constexpr int batch = 4;
    ShownDocument shown(longFile().path(), windowSize);
    // Waits until the fade-in animation of the page has ended.
    while (shown.page().container()->parentItem()->opacity() < 1)
        await(delay(std::chrono::milliseconds(10)));
    const auto layer = shown.page().activateSurface();
    BlobInk ink;
    ink.strokeThickness = 2;
    ink.overlap = 2;
    const auto paint = [&](const QPainterPath& piece, DocumentViewerBitmapLayer::Duration duration = {}) {
        const auto fill = [&](QPainter& painter) { painter.fillPath(piece, Qt::black); };
        layer->paint(toPortable(piece.boundingRect()), fill, DocumentViewerBitmapLayer::Precision::High, duration);
    };
    const double before = workedMs();
    paint(ink.start(sampleAt(0)));
    frame(shown.window);
    state.counters["first µs"] = 1000 * (workedMs() - before);
    StrokeSmoother smoother(sampleAt(0), 1, 1);
    int count = 1;
    const auto write = [&] {
        std::array<PointerInput, batch> samples;
        for (auto& sample : samples)
            sample = sampleAt(count++);
        paint(ink.apply(smoother.add(samples)));
        paint(ink.preview(smoother.provisionalEnd()), DocumentViewerBitmapLayer::Duration::Temporary);
        frame(shown.window);
    };
    while (count < state.range(0))
        write();
    for (auto _ : state)
        write();
    layer->clear();
}
BENCHMARK(inkBatch)->ArgName("after")->Arg(100)->Arg(10'000)->Iterations(100)->Unit(benchmark::kMicrosecond);

} // namespace
