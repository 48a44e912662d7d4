#include "../support/ShownProgram.h"

#include <document/DataShapes.h>
#include <QClipboard>
#include <QGuiApplication>
#include <QImageWriter>
#include <QMimeData>
#include <QRandomGenerator>
#include <QUrl>

// Measures how long operations on a document block the UI thread. The document is shown in the main window.

using namespace std::chrono_literals;

namespace {

const QByteArray square = "0 0 1 rg 100 100 200 200 re f";

// Starts an operation, and runs the event loop until it is done and for a short time afterwards. Returns the longest
// time in which the window did not respond.
template <class F, class G> double longestPauseMs(F start, G isDone)
{
    using Clock = std::chrono::steady_clock;
    double longest = 0;
    const auto measure = [&](auto step) {
        const auto before = Clock::now();
        step();
        longest = std::max(longest, std::chrono::duration<double, std::milli>(Clock::now() - before).count());
    };
    const auto runLoop = [&] { measure([] { QCoreApplication::processEvents(); }); };
    measure(start);
    while (!isDone())
        runLoop();
    for (const auto end = Clock::now() + 1s; Clock::now() < end;)
        runLoop();
    return longest;
}

// Reports the longest time in which pasting blocks the UI thread. That includes selecting and drawing the pasted
// annotations.
void paste(benchmark::State& state, DocVM& document, int count)
{
    double longest = 0;
    for (auto _ : state) {
        document.selectedElements.clear();
        const auto start = [&] { document.commandPasteCopiedElements.execute(); };
        const auto isDone = [&] { return document.selectedElements.count() == count; };
        longest = std::max(longest, longestPauseMs(start, isDone));
    }
    state.counters["longest pause ms"] = longest;
}

void pasteAnnotations(benchmark::State& state)
{
    constexpr int count = 2000;
    const PagesFile file(1, square);
    const ShownProgram program(file.path());
    DocVM& document = program.document();
    std::vector<std::shared_ptr<IPdfElement>> records;
    for (int i = 0; i < count; ++i) {
        const Rectangle2D bounds(Point2D(50 + i % 50 * 10, 50 + i / 50 * 10), 8, 8);
        records.push_back(DataRectangle::createNew(document.getPage(1), bounds, 1, 0xFFFF0000, 0));
    }
    document.selectElements(await(document.getDataEditor()->addElements(records)));
    document.addSelectedElementsToCopyBuffer();
    paste(state, document, count);
}
BENCHMARK(pasteAnnotations)->Iterations(3)->Unit(benchmark::kMillisecond);

// Pastes a photo of 24 megapixels, either as a file or as an image that another program has copied.
void pastePhoto(benchmark::State& state, const char* format, bool isFile)
{
    const PagesFile file(1, square);
    const ShownProgram program(file.path());
    QImage photo(6000, 4000, QImage::Format_RGB32);
    for (int y = 0; y < photo.height(); ++y)
        for (int x = 0; x < photo.width(); ++x)
            photo.setPixel(x, y, qRgb(x * 255 / 6000 ^ (x * y & 7), y * 255 / 4000, (x + y) & 255));
    const QTemporaryDir folder;
    const QString path = folder.filePath("photo.") + QLatin1String(format);
    if (!QImageWriter(path).write(photo))
        return state.SkipWithError("The photo cannot be written.");
    auto* const copied = new QMimeData;
    if (isFile)
        copied->setUrls({QUrl::fromLocalFile(path)});
    else
        copied->setData(QStringLiteral("image/") + QLatin1String(format), readFile(path).value());
    QGuiApplication::clipboard()->setMimeData(copied);
    paste(state, program.document(), 1);
}
BENCHMARK_CAPTURE(pastePhoto, file, "jpeg", true)->Iterations(3)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(pastePhoto, picture, "png", false)->Iterations(3)->Unit(benchmark::kMillisecond);

void flingThroughPages(benchmark::State& state)
{
    const PagesFile file(5000, square);
    ShownProgram program(file.path(), {1200, 1400});
    auto& viewer = dynamic_cast<DocumentViewer&>(program.item("viewer"));
    const double length = viewer.layout()->extent().height() - viewer.height();
    fling(state, program.window, [&](double part) { viewer.setScrollOffset({0, part * length}); });
}
BENCHMARK(flingThroughPages)->Iterations(1)->Unit(benchmark::kMillisecond);

} // namespace
