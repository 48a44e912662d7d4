#include "../support/ShownProgram.h"

// Opens the tool menu over a page that is still being drawn, and measures the work of the UI thread for each frame.

namespace {

void click(QQuickWindow& window, const QPointF& point)
{
    for (const auto type : {QEvent::MouseButtonPress, QEvent::MouseButtonRelease}) {
        const auto buttons = type == QEvent::MouseButtonPress ? Qt::LeftButton : Qt::NoButton;
        QMouseEvent event(type, point, window.mapToGlobal(point), Qt::LeftButton, buttons, Qt::NoModifier);
        QCoreApplication::sendEvent(&window, &event);
    }
}

void openMenuWhilePageIsRendered(benchmark::State& state)
{
    constexpr int openings = 30;
    constexpr int framesPerOpening = 14; // slightly longer than the opening animation
    const PagesFile file(1, mapPage());
    ShownProgram program(file.path());
    QQuickWindow& window = program.window;
    auto& viewer = static_cast<DocumentViewer&>(program.item("viewer"));
    const auto& centre = program.item("centre");
    const auto toggle = [&] { click(window, centre.mapToScene(centre.boundingRect().center())); };
    const auto rest = [&] {
        for (int i = 0; i < framesPerOpening; ++i)
            workOfFrameMs(window, [] { });
    };
    toggle();
    rest();
    for (auto _ : state) {
        std::vector<double> times;
        for (int i = 0; i < openings; ++i) {
            viewer.setHighlightForms(i % 2 == 0); // makes the viewer draw the whole page again
            times.push_back(workOfFrameMs(window, toggle));
            for (int frame = 1; frame < framesPerOpening; ++frame)
                times.push_back(workOfFrameMs(window, [] { }));
            toggle();
            rest();
        }
        report(state, std::move(times));
    }
}
BENCHMARK(openMenuWhilePageIsRendered)->Iterations(1)->Unit(benchmark::kMillisecond);

} // namespace

int main(int argc, char** argv)
{
    runBenchmarks(argc, argv);
}
