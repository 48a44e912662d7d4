#pragma once

#include <benchmark/benchmark.h>
#include <engine/PDFDoc.h>
#include <framework/Delay.h>
#include <framework/ReplaceFile.h>
#include <fstream>
#include <pdf/PdfRuduRasterizer.h>
#include <pdf/PdfService.h>
#include <platform/DirectoryWrapper.h>
#include <platform/FileWrapper.h>
#include <QCoreApplication>
#include <QTemporaryDir>
#include <QTimer>
#include <time.h>
#include <unistd.h>
#include <viewer/DocumentViewer.h>
#include <viewer/pages/DocumentViewerPage.h>

template <class T> T await(Task<T> task)
{
    while (!task.isDone())
        QCoreApplication::processEvents(QEventLoop::WaitForMoreEvents);
    return task.result();
}

// Renders a frame, as when the screen requests one.
inline void frame(QQuickWindow& window)
{
    QEvent request(QEvent::UpdateRequest);
    QCoreApplication::sendEvent(&window, &request);
}

// Returns the CPU time of this thread, which does not depend on other programs.
inline double workedMs()
{
    timespec time{};
    clock_gettime(CLOCK_THREAD_CPUTIME_ID, &time);
    return double(time.tv_sec) * 1e3 + double(time.tv_nsec) / 1e6;
}

// Returns the CPU time that the UI thread needs for `change` and for everything that follows until the next frame is
// due.
template <class F> double workOfFrameMs(QQuickWindow& window, F change)
{
    const double before = workedMs();
    bool isOver = false;
    QTimer::singleShot(std::chrono::milliseconds(16), Qt::PreciseTimer, &window, [&] { isOver = true; });
    change();
    frame(window);
    while (!isOver) // also measures the work for page images that arrive during this frame
        QCoreApplication::processEvents(QEventLoop::WaitForMoreEvents);
    return workedMs() - before;
}

// Reports the median, the 99th percentile and the maximum. If a benchmark measures several series, `name` is a prefix
// that distinguishes them, such as "work, ".
inline void report(benchmark::State& state, std::vector<double> times, const std::string& name = {})
{
    std::ranges::sort(times);
    state.counters[name + "median ms"] = times[times.size() / 2];
    state.counters[name + "p99 ms"] = times[times.size() * 99 / 100];
    state.counters[name + "worst ms"] = times.back();
}

// Scrolls for five seconds, and reports the work of the UI thread for each frame. `moveTo` receives the part of the
// distance that is completed, from 0 to 1.
template <class F> void fling(benchmark::State& state, QQuickWindow& window, F moveTo)
{
    constexpr int frameCount = 300;
    const auto step = [&](double part) { return workOfFrameMs(window, [&] { moveTo(part); }); };
    for (auto _ : state) {
        step(0);
        std::vector<double> times;
        for (int i = 1; i <= frameCount; ++i)
            times.push_back(step(double(i) / frameCount));
        report(state, std::move(times));
    }
}

inline double memoryInMb()
{
    std::ifstream file("/proc/self/statm");
    long total = 0;
    long resident = 0;
    file >> total >> resident;
    return double(resident) * double(sysconf(_SC_PAGESIZE)) / (1 << 20);
}

// Shows a file in a viewer as the program does, from opening it to the first frame with its page.
class ShownDocument : IContextDocDelegate {
public:
    ShownDocument(const QString& path, QSize size, double scale = 0)
    {
        const auto source = std::make_shared<UserPdfFile>();
        source->data = makeShared<FileWrapper>(path, StorageType::External);
        _document = await(ContextDoc::create(*this, {false, false, false, "key"}, source, 50,
            makeShared<DirectoryWrapper>(_folder.path(), StorageType::Local), std::make_shared<PdfService>()));
        await(_document->ensurePdfDocIsReady());
        window.resize(size);
        window.show();
        viewer.setSize(size);
        viewer.setRasterizer(std::make_shared<PdfRuduRasterizer>(std::thread::hardware_concurrency()));
        if (scale > 0)
            viewer.setDisplayScale(scale);
        viewer.setDocument(_document);
        await(page().render(viewer.layout()->viewport(), true));
        frame(window);
    }
    ~ShownDocument() override
    {
        viewer.setDocument(nullptr);
        await(_document->dispose());
    }

    DocumentViewerPage& page() { return *viewer.pages().front(); }

    QQuickWindow window;
    DocumentViewer viewer{window.contentItem()};

private:
    QString getCurrentAuthor() const override { return {}; }
    void alertScratchNotSaved(const QString&, const QString&, bool) override { }
    void alertEditsLost(const QString&, const QString&) override { }
    void alertNewVersion(const QString&) override { }
    void alertSourceDamaged(const QString&) override { }
    Task<> openOldVersion(std::shared_ptr<IFile>, std::shared_ptr<ContextDoc>) override { return completedTask(); }
    const IUserActivity& userActivity() const override { return _userActivity; }
    std::shared_ptr<const DataLock> dataLock() const override { return nullptr; }

    IUserActivity _userActivity;
    QTemporaryDir _folder;
    std::shared_ptr<ContextDoc> _document;
};

// File with several pages that have the same content.
class PagesFile {
public:
    PagesFile(int count, const QByteArray& content)
    {
        const auto engine = rudu::PDFDoc::create();
        rudu::Obj font = engine->createObject(rudu::NewDict());
        font.put("Type", rudu::Name{"Font"});
        font.put("Subtype", rudu::Name{"Type1"});
        font.put("BaseFont", rudu::Name{"Times-Roman"});
        rudu::Obj resources = engine->createObject(rudu::NewDict());
        resources.put("Font", rudu::NewDict()).put("F", font);
        const rudu::Obj stream = engine->createStream(content);
        for (int i = 0; i < count; ++i) {
            rudu::Page page = engine->createPage({0, 0, 612, 792});
            page.obj().put("Resources", resources);
            page.obj().put("Contents", stream);
            engine->appendPage(page);
        }
        replaceFile(path(), engine->saveToBuffer());
    }
    QString path() const { return _folder.filePath("a.pdf"); }

private:
    QTemporaryDir _folder;
};

// Returns a city map with winding streets and houses.
inline QByteArray mapPage()
{
    QByteArray content = "0.4 0.4 0.6 RG 0.8 0.7 0.5 rg\n";
    quint32 state = 1;
    const auto number = [&](int limit) {
        state = state * 1664525 + 1013904223;
        return QByteArray::number((state >> 8) % quint32(limit)) + ' ';
    };
    for (int i = 0; i < 60'000; ++i) {
        const QByteArray place = "1 0 0 1 " + number(600) + number(780) + "cm ";
        content += "q " + place;
        content += i % 3 == 0 ? "0 0 " + number(8) + number(8) + "re f Q\n"
                              : "0." + number(20) + "w 0 0 m " + number(30) + number(30) + number(30) + number(30)
                + number(30) + number(30) + "c S Q\n";
    }
    return content;
}
