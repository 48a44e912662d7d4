#include <benchmark/benchmark.h>
#include <geometry/PathGeometry2D.h>

namespace {

// Creates a long line that consists of curves or of straight segments.
PathFigure2D createStroke(bool isCurved)
{
    PathFigure2D figure;
    for (int i = 0; i < 10'000; ++i) {
        const Point2D point(i * 0.05, 300 + 200 * std::sin(i * 0.01));
        if (isCurved)
            figure.appendBezier(point, point + Point2D(-0.03, 0.4), point + Point2D(-0.01, -0.4));
        else
            figure.appendLine(point);
    }
    return figure;
}

void pathBounds(benchmark::State& state)
{
    const PathFigure2D stroke = createStroke(state.range(0));
    for (auto _ : state)
        benchmark::DoNotOptimize(stroke.computeBounds(2));
}

void pathTransformation(benchmark::State& state)
{
    const PathGeometry2D geometry(createStroke(state.range(0)));
    const Matrix2D matrix = Matrix2D::createRotation(0.3) * Matrix2D::createScale(2);
    for (auto _ : state)
        benchmark::DoNotOptimize(geometry.clone(matrix));
}

void pathReduction(benchmark::State& state)
{
    const PathGeometry2D geometry(createStroke(state.range(0)));
    for (auto _ : state)
        benchmark::DoNotOptimize(geometry.reduce(0.1));
}

} // namespace

BENCHMARK(pathBounds)->ArgName("curved")->Arg(0)->Arg(1)->Unit(benchmark::kMicrosecond);
BENCHMARK(pathTransformation)->ArgName("curved")->Arg(0)->Arg(1)->Unit(benchmark::kMicrosecond);
BENCHMARK(pathReduction)->ArgName("curved")->Arg(0)->Arg(1)->Unit(benchmark::kMicrosecond);
BENCHMARK_MAIN();
