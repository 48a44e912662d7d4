#include <benchmark/benchmark.h>

#include <engine/PDFDoc.h>
#include <framework/UIThread.h>
#include <pdf/PdfRuduRasterizer.h>
#include <pdf/PdfService.h>
#include <platform/DirectoryWrapper.h>
#include <platform/FileWrapper.h>
#include <QGuiApplication>
#include <QQmlComponent>
#include <QQmlEngine>
#include <QTemporaryDir>
#include <QThread>
#include <QTimer>
#include <time.h>
#include <viewer/DocumentViewer.h>

// A fling through all pages of a long document, frame by frame: how long the UI thread works for each.

using namespace std::chrono_literals;

namespace {

constexpr int pageCount = 5000;
constexpr int frameCount = 300; // five seconds
constexpr QSize windowSize(1000, 1400);

template <class T> T await(Task<T> task)
{
    while (!task.isDone())
        QCoreApplication::processEvents(QEventLoop::WaitForMoreEvents);
    return task.result();
}

// Of this thread, so that whoever else uses the machine does not count.
double workedMs()
{
    timespec time{};
    clock_gettime(CLOCK_THREAD_CPUTIME_ID, &time);
    return double(time.tv_sec) * 1e3 + double(time.tv_nsec) / 1e6;
}

// `moveTo` gets the part of the way that is done.
template <class F> void fling(benchmark::State& state, QQuickWindow& window, F moveTo)
{
    const auto frame = [&](double part) {
        const double before = workedMs();
        bool isOver = false;
        QTimer::singleShot(16ms, Qt::PreciseTimer, &window, [&] { isOver = true; });
        moveTo(part);
        QEvent request(QEvent::UpdateRequest);
        QCoreApplication::sendEvent(&window, &request);
        while (!isOver) // pictures arrive meanwhile
            QCoreApplication::processEvents(QEventLoop::WaitForMoreEvents);
        return workedMs() - before;
    };
    for (auto _ : state) {
        frame(0);
        std::vector<double> times;
        for (int i = 1; i <= frameCount; ++i)
            times.push_back(frame(double(i) / frameCount));
        std::ranges::sort(times);
        state.counters["median ms"] = times[frameCount / 2];
        state.counters["p99 ms"] = times[frameCount * 99 / 100];
        state.counters["worst ms"] = times.back();
    }
}

void viewer(benchmark::State& state)
{
    struct Owner : IContextDocDelegate {
        QString getCurrentAuthor() const override { return {}; }
        void alertScratchNotSaved(const QString&, const QString&) override { }
    } owner;
    const QTemporaryDir folder;
    const auto engine = rudu::PDFDoc::create();
    for (int i = 0; i < pageCount; ++i) {
        rudu::Page page = engine->createPage({0, 0, 595, 842});
        page.obj().put("Contents", engine->createStream("0 0 1 rg 100 100 200 200 re f"));
        engine->appendPage(page);
    }
    const QString path = folder.filePath("long.pdf");
    replaceFile(path, engine->saveToBuffer());
    const auto source = std::make_shared<UserPdfFile>();
    source->data = makeShared<FileWrapper>(path, StorageType::External);
    const auto doc = await(ContextDoc::create(owner, {false, false, false, "long"}, source, 50,
        makeShared<DirectoryWrapper>(folder.path(), StorageType::Local), std::make_shared<PdfService>()));
    await(doc->ensurePdfDocIsReady());

    QQuickWindow window;
    window.resize(windowSize);
    window.show();
    DocumentViewer viewer(window.contentItem());
    viewer.setSize(windowSize);
    viewer.setRasterizer(std::make_shared<PdfRuduRasterizer>(QThread::idealThreadCount()));
    viewer.setDocument(doc);
    const double length = viewer.layout()->extent().height() - windowSize.height();
    fling(state, window, [&](double part) { viewer.setScrollOffset({0, part * length}); });
    viewer.setDocument(nullptr);
    await(doc->dispose());
}
BENCHMARK(viewer)->Iterations(1)->Unit(benchmark::kMillisecond);

// As many coloured sheets in a list of the toolkit.
void bareToolkit(benchmark::State& state)
{
    QQmlEngine engine;
    QQmlComponent component(&engine);
    component.setData(R"(
        import QtQuick
        ListView { model: 5000; spacing: 5; delegate: Rectangle { width: 1000; height: 1415; color: "beige" } }
    )",
        {});
    QQuickWindow window;
    window.resize(windowSize);
    window.show();
    const std::unique_ptr<QObject> list(component.create());
    auto& item = *qobject_cast<QQuickItem*>(list.get());
    item.setParentItem(window.contentItem());
    item.setSize(windowSize);
    const double length = pageCount * 1420.0 - windowSize.height();
    fling(state, window, [&](double part) { item.setProperty("contentY", part * length); });
}
BENCHMARK(bareToolkit)->Iterations(1)->Unit(benchmark::kMillisecond);

} // namespace

int main(int argc, char** argv)
{
    QGuiApplication application(argc, argv);
    UIThread::initialize();
    benchmark::Initialize(&argc, argv);
    benchmark::RunSpecifiedBenchmarks();
}
