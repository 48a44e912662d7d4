#include <benchmark/benchmark.h>
#include <drawing/BlobInk.h>

#include <QImage>
#include <QPainter>

namespace {

// Creates handwriting with 240 samples per second: small loops that move across the page.
std::vector<PointerInput> createStroke(int count)
{
    std::vector<PointerInput> stroke;
    for (int i = 0; i < count; ++i) {
        const double t = i * 0.1;
        stroke.push_back({.pointerId = 1,
            .type = PointerType::Pen,
            .point = {20 + std::fmod(t, 480) + 6 * std::cos(t), 20 + 12 * std::floor(t / 480) + 6 * std::sin(t)},
            .pressure = static_cast<float>(0.5 + 0.4 * std::sin(t * 0.3))});
    }
    return stroke;
}

void inkOutline(benchmark::State& state)
{
    const std::vector<PointerInput> stroke = createStroke(static_cast<int>(state.range(0)));
    for (auto _ : state) {
        BlobInk ink;
        ink.strokeThickness = 2;
        ink.start(stroke.front());
        for (std::size_t i = 1; i < stroke.size(); i += 4)
            benchmark::DoNotOptimize(
                ink.apply(std::span(stroke).subspan(i, std::min<std::size_t>(4, stroke.size() - i))));
        benchmark::DoNotOptimize(ink.end());
    }
    state.SetComplexityN(state.range(0));
}

// Measures the work for one frame during a stroke: adds four samples, and paints the new piece.
void inkBatch(benchmark::State& state)
{
    const auto known = static_cast<std::size_t>(state.range(0));
    const std::vector<PointerInput> stroke = createStroke(static_cast<int>(known) + 4);
    BlobInk ink;
    ink.strokeThickness = 2;
    ink.start(stroke.front());
    ink.apply(std::span(stroke).subspan(1, known - 1));
    BlobInk before = ink;

    QImage tile(512, 512, QImage::Format_ARGB32_Premultiplied);
    tile.fill(Qt::transparent);
    QPainter painter(&tile);
    painter.setRenderHint(QPainter::Antialiasing);
    for (auto _ : state) {
        painter.fillPath(ink.apply(std::span(stroke).subspan(known, 4)), Qt::black);
        state.PauseTiming();
        ink = before;
        state.ResumeTiming();
    }
}

} // namespace

BENCHMARK(inkOutline)
    ->ArgName("samples")
    ->Arg(500)
    ->Arg(5'000)
    ->Arg(50'000)
    ->Unit(benchmark::kMillisecond)
    ->Complexity();
BENCHMARK(inkBatch)->ArgName("after")->Arg(100)->Arg(10'000)->Unit(benchmark::kMicrosecond);
BENCHMARK_MAIN();
