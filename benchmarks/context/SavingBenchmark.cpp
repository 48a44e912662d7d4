#include <benchmark/benchmark.h>

#include <chrono>
#include <context/documents/ContextDoc.h>
#include <engine/PDFDoc.h>
#include <framework/UIThread.h>
#include <pdf/PdfService.h>
#include <platform/DirectoryWrapper.h>
#include <platform/FileWrapper.h>
#include <QCoreApplication>
#include <QRandomGenerator>
#include <QTemporaryDir>

// How long the window stands still while a document of 100 MB is edited and saved.

namespace {

using Milliseconds = std::chrono::duration<double, std::milli>;

class Owner : public IContextDocDelegate {
    QString getCurrentAuthor() const override { return {}; }
    void alertScratchNotSaved(const QString&, const QString& reason) override { qFatal("%s", qUtf8Printable(reason)); }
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

// Runs the event loop until the task is done. Answers its longest step.
Milliseconds longestPause(const Task<>& task)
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

void longestPauseWhileSaving(benchmark::State& state)
{
    const QTemporaryDir folder;
    const auto source = std::make_shared<UserPdfFile>();
    source->data = makeShared<FileWrapper>(folder.filePath("a.pdf"), StorageType::External);
    replaceFile(source->data->path(), largeDocument());

    Owner owner;
    const auto scratchDir = makeShared<DirectoryWrapper>(folder.filePath("Scratch"), StorageType::Local);
    const ContextDocStub stub{.isTemporary = false, .isModified = false, .sourceKey = "key"};
    const auto creation = ContextDoc::create(owner, stub, source, 50, scratchDir, std::make_shared<PdfService>());
    while (!creation.isDone())
        QCoreApplication::processEvents();
    const auto doc = creation.result();
    longestPause(doc->ensurePdfDocIsReady());

    Milliseconds longest{};
    for (auto _ : state) {
        const PagesRotateArgs turn({1}, PageRotation::Clockwise90, RotationDirection::Clockwise);
        longest = std::max(longest, longestPause(doc->rotatePages(turn)));
        longest = std::max(longest, longestPause(doc->saveToSourceAndRefresh()));
    }
    longestPause(doc->dispose());
    state.counters["longestPauseInMs"] = longest.count();
}
BENCHMARK(longestPauseWhileSaving)->Unit(benchmark::kMillisecond)->UseRealTime()->Iterations(5);

} // namespace

int main(int argc, char** argv)
{
    const QCoreApplication application(argc, argv);
    UIThread::initialize();
    benchmark::Initialize(&argc, argv);
    benchmark::RunSpecifiedBenchmarks();
}
