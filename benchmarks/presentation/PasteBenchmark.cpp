#include <benchmark/benchmark.h>
#include <platform/FileWrapper.h>
#include <presentation/document/DocVM.h>
#include <QApplication>
#include <QImage>
#include <support/PresentationFixture.h>

// How long the UI thread is busy at a time while much is pasted at once.

namespace {

using Milliseconds = std::chrono::duration<double, std::milli>;

class PastedInto : public PresentationTest, IDocVMAppDelegate {
public:
    PastedInto()
    {
        document = await(DocVM::create(presentation, createDocument(1), *this));
        await(document->activate());
    }
    ~PastedInto() override { await(document->disposeAsync()); }

    void copyRectangles(int count)
    {
        std::vector<std::shared_ptr<DataMarkupBase>> records;
        for (int i = 0; i < count; ++i) {
            const auto record = std::make_shared<DataRectangle>();
            record->setPage(document->getPage(1));
            record->setBounds({20.0 + i % 50 * 10, 20.0 + i / 50 * 15, 28.0 + i % 50 * 10, 32.0 + i / 50 * 15});
            records.push_back(record);
        }
        const auto added = await(document->getDataEditor()->addAnnotations(records));
        document->selectElements({added.begin(), added.end()});
        document->addSelectedElementsToCopyBuffer();
    }
    void copyPhoto(QSize size)
    {
        QImage photo(size, QImage::Format_RGB32);
        for (int y = 0; y < photo.height(); ++y)
            for (int x = 0; x < photo.width(); ++x)
                photo.setPixel(x, y, qRgb(x % 251, y % 241, (x * y) % 239));
        const QString path = _folder.filePath("photo.jpg");
        photo.save(path);
        clipboard->images = {makeShared<FileWrapper>(path, StorageType::External)};
    }

    // The longest step of the event loop.
    double paste()
    {
        Milliseconds longest{};
        const auto step = [&](const auto& work) {
            const auto start = std::chrono::steady_clock::now();
            work();
            longest = std::max(longest, Milliseconds(std::chrono::steady_clock::now() - start));
        };
        const quint32 before = document->contextDoc()->changeCount.value();
        step([&] { document->commandPasteCopiedElements.execute(); });
        while (document->contextDoc()->changeCount.value() == before || document->selectedElements.isEmpty())
            step([] { QCoreApplication::processEvents(); });
        return longest.count();
    }

private:
    void TestBody() override { }
    void pageChanged(int, bool, bool) override { }
    void scaleChanged(double) override { }
    void shareRequested() override { }
    Task<> print() override { return completedTask(); }

    QTemporaryDir _folder;
    const std::shared_ptr<FakeClipboard> clipboard = std::make_shared<FakeClipboard>();
    FakeMain main;
    Presentation presentation{{nullptr, std::make_shared<FileService>(), clipboard, nullptr}, start(), main};
    std::shared_ptr<DocVM> document;
};

template <class Copy> void measure(benchmark::State& state, const Copy& copy)
{
    PastedInto page;
    copy(page);
    double longest = 0;
    for (auto _ : state)
        longest = std::max(longest, page.paste());
    state.counters["longestPauseInMs"] = longest;
}

void pasteAnnotations(benchmark::State& state)
{
    measure(state, [](PastedInto& page) { page.copyRectangles(2000); });
}
BENCHMARK(pasteAnnotations)->Unit(benchmark::kMillisecond)->UseRealTime()->Iterations(3);

void pastePhoto(benchmark::State& state)
{
    measure(state, [](PastedInto& page) { page.copyPhoto({6000, 4000}); });
}
BENCHMARK(pastePhoto)->Unit(benchmark::kMillisecond)->UseRealTime()->Iterations(3);

} // namespace

int main(int argc, char** argv)
{
    const QApplication application(argc, argv);
    UIThread::initialize();
    benchmark::Initialize(&argc, argv);
    benchmark::RunSpecifiedBenchmarks();
}
