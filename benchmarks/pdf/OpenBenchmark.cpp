#include <benchmark/benchmark.h>

#include <document/IPdfPage.h>
#include <engine/PDFDraw.h>
#include <pdf/PdfRuduDocument.h>
#include <pdf/PdfRuduPage.h>

// Time from opening a long document until its first page is drawn.

namespace {

const QByteArray& longDocument()
{
    static const QByteArray content = [] {
        const auto document = rudu::PDFDoc::create();
        for (int i = 0; i < 5000; ++i) {
            rudu::Page page = document->createPage({0, 0, 595, 842});
            page.obj().put("Contents", document->createStream("0 0 1 rg 100 100 200 200 re f"));
            document->appendPage(page);
        }
        return document->saveToBuffer();
    }();
    return content;
}

void draw(const rudu::Page& page)
{
    benchmark::DoNotOptimize(rudu::PDFDraw().toPng(page, 600, 800));
}

// Excludes closing the document, because users do not wait for it.
template <class F> void measure(benchmark::State& state, F openAndDraw)
{
    const QByteArray content = longDocument();
    for (auto _ : state) {
        auto document = openAndDraw(content);
        state.PauseTiming();
        document.reset();
        state.ResumeTiming();
    }
}

void bareEngine(benchmark::State& state)
{
    measure(state, [](const QByteArray& content) {
        auto document = rudu::PDFDoc::open(content);
        draw(document->page(1));
        return document;
    });
}
BENCHMARK(bareEngine)->Unit(benchmark::kMillisecond)->UseRealTime();

void document(benchmark::State& state)
{
    measure(state, [](const QByteArray& content) {
        auto document = PdfRuduDocument::create(rudu::PDFDoc::open(content));
        document->initialize();
        draw(document->livePage(1)->ruduPage());
        return document;
    });
}
BENCHMARK(document)->Unit(benchmark::kMillisecond)->UseRealTime();

} // namespace
BENCHMARK_MAIN();
