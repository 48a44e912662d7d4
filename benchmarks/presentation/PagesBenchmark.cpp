#include "../support/ShownProgram.h"

#include <QElapsedTimer>

// Measures a document of 5,000 pages: how smoothly its thumbnails scroll, how soon the first thumbnail appears, and how
// long the user waits after moving a page, or for a new document that is built from all pages.

namespace {

constexpr int pageCount = 5000;

double msSince(const QElapsedTimer& time)
{
    return double(time.nsecsElapsed()) / 1e6;
}

template <class F> void waitUntil(F isTrue)
{
    while (!isTrue())
        QCoreApplication::processEvents(QEventLoop::WaitForMoreEvents);
}

const PagesFile& longFile()
{
    static const PagesFile file(pageCount,
        "BT /F 12 Tf 14 TL 72 720 Td (Nothing grows in the corner under a pear tree, but for ferns.) Tj T* "
        "(So whatever stands there has to like the shade, and cannot mind the pears.) Tj ET 72 300 200 200 re f");
    return file;
}

void flingThroughThumbnails(benchmark::State& state)
{
    ShownProgram program(longFile().path(), {1400, 900});
    program.workspace().commandShowPageManager.execute();
    await(delay(std::chrono::seconds(2)));
    frame(program.window);
    auto& grid = *program.item("thumbs").findChild<QQuickItem*>("grid");
    const double length = grid.property("contentHeight").toDouble() - grid.height();
    fling(state, program.window, [&](double part) { grid.setProperty("contentY", part * length); });
}
BENCHMARK(flingThroughThumbnails)->Iterations(1)->Unit(benchmark::kMillisecond);

// Requests the thumbnails of a thousand pages, as after fast scrolling.
std::vector<Task<QByteArray>> requestThumbnails(ThumbCache& cache)
{
    std::vector<Task<QByteArray>> pictures;
    for (quint32 page = 1; page <= 1000; ++page)
        pictures.push_back(cache.getThumb(page, 160, 160));
    return pictures;
}

void firstOfManyThumbnails(benchmark::State& state)
{
    const ShownProgram program(longFile().path());
    ThumbCache& cache = *program.document().contextDoc()->thumbCache();
    for (auto _ : state) {
        await(cache.clearCache());
        QElapsedTimer time;
        time.start();
        const auto pictures = requestThumbnails(cache);
        waitUntil([&] { return std::ranges::any_of(pictures, &Task<QByteArray>::isDone); });
        state.SetIterationTime(msSince(time) / 1000);
        for (const auto& picture : pictures)
            await(picture);
    }
}
BENCHMARK(firstOfManyThumbnails)->UseManualTime()->Iterations(5)->Unit(benchmark::kMillisecond);

// Measures the time from moving a page until `docStructureChanged` reports the new order.
void movePageAmongThumbnails(benchmark::State& state)
{
    const ShownProgram program(longFile().path());
    ContextDoc& document = *program.document().contextDoc();
    bool isKnown = false;
    const auto listening = document.docStructureChanged.subscribe([&](const auto&) { isKnown = true; });
    for (auto _ : state) {
        for (const auto& picture : requestThumbnails(*document.thumbCache()))
            await(picture);
        await(delay(std::chrono::seconds(1))); // waits until the thumbnails are on the disk
        isKnown = false;
        QElapsedTimer time;
        time.start();
        const auto moving = document.reorderPages(PagesReorderArgs({1, 2}, {2, 1}));
        waitUntil([&] { return isKnown; });
        state.SetIterationTime(msSince(time) / 1000);
        await(moving);
    }
}
BENCHMARK(movePageAmongThumbnails)->UseManualTime()->Iterations(5)->Unit(benchmark::kMillisecond);

// Measures the time until the first progress is reported, and the time from canceling until the build has ended.
// Cancels at different percentages, because the user can cancel at any time.
void buildDocument(benchmark::State& state)
{
    const ShownProgram program(longFile().path());
    const QTemporaryDir folder;
    const auto fileAt = program.workspace().presentation().fileAt;
    const auto target = fileAt(folder.filePath("new.pdf"));
    IFiles& files = program.workspace().presentation().context.files();
    const auto source = await(files.openPdf(fileAt(longFile().path())));
    source->initialize();
    BuildDocumentsData data{{{source, {}}}};
    for (quint32 page = 1; page <= pageCount; ++page)
        data.runs.front().pages.push_back({page});

    double firstProgress = 0;
    double longestEnd = 0;
    for (auto _ : state) {
        for (const double lastPercent : {0, 30, 70, 95, 100}) {
            std::stop_source stopping;
            QElapsedTimer time;
            QElapsedTimer sinceCancel;
            std::optional<double> first;
            const auto report = [&](double percent) {
                if (!first)
                    first = msSince(time);
                if (percent < lastPercent || sinceCancel.isValid())
                    return;
                sinceCancel.start();
                stopping.request_stop();
            };
            time.start();
            const auto building = files.buildDocument("New", target, data, stopping.get_token(), report);
            waitUntil([&] { return building.isDone(); });
            firstProgress = std::max(firstProgress, *first);
            longestEnd = std::max(longestEnd, msSince(sinceCancel));
        }
    }
    state.counters["first progress ms"] = firstProgress;
    state.counters["end after cancel ms"] = longestEnd;
    source->dispose();
}
BENCHMARK(buildDocument)->Iterations(1)->Unit(benchmark::kMillisecond)->UseRealTime();

} // namespace
