#include "ShownDocument.h"

#include <framework/UIThread.h>
#include <QGuiApplication>
#include <QQmlComponent>
#include <QQmlEngine>

// Scrolls through all pages of a long document, and measures the work of the UI thread for each frame.

using namespace std::chrono_literals;

namespace {

constexpr int pageCount = 5000;
constexpr QSize windowSize(1000, 1400);

// Scrolls in the program's document view. Also reports the memory usage before and after scrolling.
void viewer(benchmark::State& state)
{
    const PagesFile file(pageCount, "0 0 1 rg 100 100 200 200 re f");
    ShownDocument shown(file.path(), windowSize);
    const double before = memoryInMb();
    const double length = shown.viewer.layout()->extent().height() - windowSize.height();
    fling(state, shown.window, [&](double part) { shown.viewer.setScrollOffset({0, part * length}); });
    await(delay(2000ms));
    state.counters["MB before"] = before;
    state.counters["MB after"] = memoryInMb();
}
BENCHMARK(viewer)->Iterations(1)->Unit(benchmark::kMillisecond);

// Scrolls the same number of colored rectangles in a ListView, as a reference.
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
