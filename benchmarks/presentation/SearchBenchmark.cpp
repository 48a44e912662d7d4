#include <benchmark/benchmark.h>
#include <engine/PDFDoc.h>
#include <pdf/PdfRuduDocument.h>
#include <presentation/navigation/DocumentSearchViewModel.h>
#include <QCoreApplication>
#include <QElapsedTimer>

// Measures a search with 130,000 hits in 5,000 pages: the time that it takes without a user interface, and the time
// until the search panel lists the hits.

namespace {

class LongDocument : public IDocSearchVMDelegate {
public:
    LongDocument()
    {
        const auto engine = rudu::PDFDoc::create();
        QByteArray content = "BT /F 12 Tf 24 TL 72 720 Td ";
        for (int line = 0; line < 26; ++line)
            content += "(Nothing grows in the corner under a pear tree, but for ferns.) Tj T* ";
        for (int i = 0; i < 5000; ++i) {
            const rudu::Page page = engine->createPage({0, 0, 595, 842});
            rudu::Obj dictionary = page.obj();
            dictionary.put("Contents", engine->createStream(content + "ET"));
            rudu::Obj fonts = dictionary.put("Resources", rudu::NewDict()).put("Font", rudu::NewDict());
            rudu::Obj font = fonts.put("F", rudu::NewDict());
            font.put("Type", rudu::Name{"Font"});
            font.put("Subtype", rudu::Name{"Type1"});
            font.put("BaseFont", rudu::Name{"Helvetica"});
            engine->appendPage(page);
        }
        _document = PdfRuduDocument::create(rudu::PDFDoc::open(engine->saveToBuffer()));
        _document->initialize();
    }

    int getCurrentPage() const override { return 1; }
    std::shared_ptr<IPdfPage> getPage(int pageNumber) const override { return _document->getPage(quint32(pageNumber)); }
    Task<> searchText(QString pattern, bool isCaseSensitive, bool matchWord,
        std::function<void(const DocumentSearchResult&)> found, std::stop_token token) override
    {
        const auto document = _document;
        co_await toPool();
        document->searchText(pattern, isCaseSensitive, matchWord, found, token);
    }
    Subscription highlightLines(const std::shared_ptr<IPdfPage>&, const std::vector<Rectangle2D>&) override
    {
        return {};
    }

private:
    std::shared_ptr<PdfRuduDocument> _document;
};

LongDocument& document()
{
    static LongDocument document;
    return document;
}

const auto word = QStringLiteral("the");

void searchText(benchmark::State& state)
{
    for (auto _ : state) {
        int count = 0;
        const Task<> search = document().searchText(word, false, false, [&](const auto&) { ++count; }, {});
        while (!search.isDone())
            QCoreApplication::processEvents(QEventLoop::WaitForMoreEvents, 1);
        state.counters["hits"] = count;
    }
}
BENCHMARK(searchText)->Unit(benchmark::kMillisecond)->UseRealTime();

void searchPanel(benchmark::State& state)
{
    for (auto _ : state) {
        const auto panel = makeShared<DocumentSearchViewModel>(document());
        panel->setQuery(word);
        QElapsedTimer time;
        time.start();
        panel->commandSearch.execute();
        while (panel->results.isEmpty())
            QCoreApplication::processEvents(QEventLoop::WaitForMoreEvents, 1);
        state.counters["first ms"] = double(time.nsecsElapsed()) / 1e6;
        while (panel->loadingState() == LoadingState::Loading)
            QCoreApplication::processEvents(QEventLoop::WaitForMoreEvents, 1);
        state.counters["hits"] = panel->results.count();
    }
}
BENCHMARK(searchPanel)->Unit(benchmark::kMillisecond)->UseRealTime();

} // namespace
