#include <benchmark/benchmark.h>

#include <chrono>
#include <context/documents/ContextDoc.h>
#include <document/DataShapes.h>
#include <drawing/CanvasService.h>
#include <engine/PDFDoc.h>
#include <framework/UIThread.h>
#include <geometry/FrameworkSettings.h>
#include <pdf/PdfService.h>
#include <platform/DirectoryWrapper.h>
#include <platform/FileWrapper.h>
#include <QCoreApplication>
#include <QRandomGenerator>
#include <QTemporaryDir>
#include <thread>

// Measures with a document of 100 MB how long it takes to store a stroke, and how long a save blocks the UI thread.

namespace {

using Milliseconds = std::chrono::duration<double, std::milli>;

class Owner : public IContextDocDelegate {
    QString getCurrentAuthor() const override { return {}; }
    void alertScratchNotSaved(const QString&, const QString& reason, bool) override
    {
        qFatal("%s", qUtf8Printable(reason));
    }
    void alertEditsLost(const QString& name, const QString&) override { qFatal("%s", qUtf8Printable(name)); }
    void alertNewVersion(const QString& name) override { qFatal("%s", qUtf8Printable(name)); }
    void alertSourceDamaged(const QString& name) override { qFatal("%s", qUtf8Printable(name)); }
    Task<> openOldVersion(std::shared_ptr<IFile>, std::shared_ptr<ContextDoc>) override { return completedTask(); }
    const IUserActivity& userActivity() const override { return _userActivity; }
    std::shared_ptr<const DataLock> dataLock() const override { return nullptr; }

    IUserActivity _userActivity;
};

QByteArray largeDocument()
{
    const auto document = rudu::PDFDoc::create();
    for (int i = 0; i < 100; ++i) {
        QByteArray noise(1'000'000, Qt::Uninitialized);
        QRandomGenerator(i).fillRange(reinterpret_cast<quint32*>(noise.data()), noise.size() / 4);
        rudu::Page page = document->createPage({0, 0, 595, 842});
        page.obj().put("Noise", document->createStream(noise));
        document->appendPage(page);
    }
    return document->saveToBuffer();
}

// Runs the event loop until the task is done. Returns the duration of the longest iteration.
template <class T> Milliseconds longestPause(const Task<T>& task)
{
    Milliseconds longest{};
    while (!task.isDone()) {
        const auto start = std::chrono::steady_clock::now();
        QCoreApplication::processEvents();
        longest = std::max(longest, Milliseconds(std::chrono::steady_clock::now() - start));
    }
    task.result();
    return longest;
}

// Creates and opens a large document. Its folder is in the current directory, because the folder for temporary files is
// often in memory (tmpfs), which is faster than a disk.
class OpenDocument : Owner {
public:
    OpenDocument()
    {
        const auto source = std::make_shared<UserPdfFile>();
        source->data = makeShared<FileWrapper>(folder.filePath("a.pdf"), StorageType::External);
        replaceFile(source->data->path(), largeDocument());
        const auto scratchDir = makeShared<DirectoryWrapper>(folder.filePath("Scratch"), StorageType::Local);
        const ContextDocStub stub{.isTemporary = false, .isModified = false, .sourceKey = "key"};
        const auto creation = ContextDoc::create(*this, stub, source, 50, scratchDir, std::make_shared<PdfService>());
        while (!creation.isDone())
            QCoreApplication::processEvents();
        _document = creation.result();
        longestPause(_document->ensurePdfDocIsReady());
    }
    ~OpenDocument() { longestPause(_document->dispose()); }

    ContextDoc* operator->() const { return _document.get(); }
    ContextDoc& operator*() const { return *_document; }

    const QTemporaryDir folder{QDir::currentPath() + "/benchmark-XXXXXX"};

private:
    std::shared_ptr<ContextDoc> _document;
};

// Simulates other programs that write as much as the disk can handle.
class BusyDisk {
public:
    explicit BusyDisk(const QString& folder)
    {
        for (int i = 0; i < 4; ++i)
            _writers.emplace_back([path = folder + "/busy" + QString::number(i)](std::stop_token token) {
                const QByteArray content(8 << 20, 'x');
                while (!token.stop_requested())
                    replaceFile(path, content);
            });
    }

private:
    std::vector<std::jthread> _writers;
};

qint64 bytesWritten()
{
    QFile counters("/proc/self/io");
    if (!counters.open(QIODevice::ReadOnly))
        return 0;
    const QByteArray text = counters.readAll();
    return text.mid(text.indexOf("wchar: ") + 7).split('\n').front().toLongLong();
}

std::shared_ptr<DataPath> handwriting(ContextDoc& doc, int number)
{
    PathFigure2D line({100, 100});
    std::vector<Point2D> points;
    for (int i = 0; i < 100; ++i)
        points.emplace_back(100 + i + 20 * std::sin(i * 0.3), 100 + number % 600 + 20 * std::cos(i * 0.3));
    line.appendLines(points);
    const auto stroke = std::make_shared<DataPath>();
    stroke->setPage(doc.getPage(1));
    stroke->setBounds({60, 60, 240, 740});
    stroke->setInkPaths(PathGeometry2D(line));
    return stroke;
}

// Time from lifting the pen until the stroke is on the disk.
void strokeIsSafe(benchmark::State& state)
{
    const OpenDocument doc;
    auto write = [&, number = 0]() mutable {
        longestPause(doc->addAnnotation(handwriting(*doc, ++number)));
        longestPause(doc->saveScratch());
    };
    // The first stroke is not measured, because the first edit also marks the document as changed, which takes extra
    // time.
    write();
    {
        const qint64 before = bytesWritten();
        constexpr int strokes = 10;
        for (int i = 0; i < strokes; ++i)
            write();
        state.counters["kB"] = double(bytesWritten() - before) / strokes / 1000;
    }
    std::optional<BusyDisk> others;
    if (state.range(0))
        others.emplace(doc.folder.path());
    Milliseconds longest{};
    for (auto _ : state) {
        const auto start = std::chrono::steady_clock::now();
        write();
        longest = std::max(longest, Milliseconds(std::chrono::steady_clock::now() - start));
    }
    state.counters["longestInMs"] = longest.count();
}
BENCHMARK(strokeIsSafe)
    ->ArgName("busyDisk")
    ->Arg(0)
    ->Arg(1)
    ->Unit(benchmark::kMillisecond)
    ->UseRealTime()
    ->Iterations(50);

void longestPauseWhileSaving(benchmark::State& state)
{
    const OpenDocument doc;
    Milliseconds longest{};
    for (auto _ : state) {
        const PagesRotateArgs turn({1}, PageRotation::Clockwise90, RotationDirection::Clockwise);
        longest = std::max(longest, longestPause(doc->rotatePages(turn)));
        longest = std::max(longest, longestPause(doc->saveToSourceAndRefresh()));
    }
    state.counters["longestPauseInMs"] = longest.count();
}
BENCHMARK(longestPauseWhileSaving)->Unit(benchmark::kMillisecond)->UseRealTime()->Iterations(5);

} // namespace

int main(int argc, char** argv)
{
    const QCoreApplication application(argc, argv);
    UIThread::initialize();
    FrameworkSettings::setCanvas(std::make_shared<CanvasService>());
    benchmark::Initialize(&argc, argv);
    benchmark::RunSpecifiedBenchmarks();
}
