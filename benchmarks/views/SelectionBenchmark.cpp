#include "../support/ShownProgram.h"

#include <document/DataShapes.h>
#include <QTemporaryFile>
#include <viewer/tools/ToolHandlerConverter.h>

// Measures how long it takes to select thousands of annotations, or much text. Results with "wait" in their name are
// elapsed times, all others are CPU times of the UI thread.

namespace {

constexpr int count = 5000;
constexpr int stepCount = 100;

double waitedMs(const std::function<void()>& work)
{
    const auto start = std::chrono::steady_clock::now();
    work();
    return std::chrono::duration<double, std::milli>(std::chrono::steady_clock::now() - start).count();
}

// Shows a page in the program, and uses a mouse on it. Positions are in page coordinates.
class Hand {
public:
    // Uses a large window, so that no panel covers the page.
    explicit Hand(const QByteArray& page) : _file(1, page), _program(_file.path(), {2000, 1400}) { settle(); }

    DocVM& document() const { return _program.document(); }
    QQuickWindow& window() { return _program.window; }

    // Adds this number of small drawings. If the number is 1, the drawing is as large as all the small ones together.
    void draw(int drawings)
    {
        const Dimensions size = drawings == 1 ? Dimensions(498, 598) : Dimensions(8, 4);
        std::vector<std::shared_ptr<IPdfElement>> records;
        for (int i = 0; i < drawings; ++i) {
            const Rectangle2D bounds =
                Rectangle2D::from({60.0 + i % 50 * 10, 60.0 + i / 50 * 6}, size.width(), size.height());
            records.push_back(DataRectangle::createNew(document().getPage(1), bounds, 1, 0xFFFF0000, 0xFFFFFFFF));
        }
        await(document().getDataEditor()->addElements(records));
        settle();
    }
    void take(ToolType type)
    {
        viewer().setTool(ToolHandlerConverter(*viewer().context()).convert(Tool::createNew(type, 1, 2, 0xFF000000)));
    }
    void mouse(QEvent::Type type, const Point2D& place)
    {
        const Point2D inViewer = viewer().transformPagePointToDocViewPoint(place, 1);
        const QPointF point = viewer().mapToScene({inViewer.x, inViewer.y});
        const Qt::MouseButton button = type == QEvent::MouseMove ? Qt::NoButton : Qt::LeftButton;
        _isDown = type == QEvent::MouseButtonPress || (_isDown && type == QEvent::MouseMove);
        QMouseEvent event(type, point, point, window().mapToGlobal(point), button,
            _isDown ? Qt::LeftButton : Qt::NoButton, Qt::NoModifier);
        // Otherwise, two quick taps would be a double tap.
        event.setTimestamp(_time += type == QEvent::MouseButtonPress ? 1000 : 10);
        QCoreApplication::sendEvent(&window(), &event);
    }
    // Waits until the text and the annotations of the page are loaded for hit testing.
    void settle()
    {
        do
            await(delay(std::chrono::milliseconds(500)));
        while (!viewer().pages().front()->content()->isComplete());
    }

private:
    DocumentViewer& viewer() const { return dynamic_cast<DocumentViewer&>(_program.item("viewer")); }

    const PagesFile _file;
    ShownProgram _program;
    bool _isDown = false;
    quint64 _time = 0;
};

// Tapping and hovering must not wait for the PDF engine, which is busy while a document is saved.
void tapAndHoverWhileSaving(benchmark::State& state)
{
    Hand hand(mapPage());
    hand.draw(count);
    std::vector<double> taps;
    std::vector<double> hovers;
    const auto tap = [&] {
        hand.mouse(QEvent::MouseButtonPress, {305, 362});
        hand.mouse(QEvent::MouseButtonRelease, {305, 362});
    };
    tap(); // excluded from the measurement, because the first tap creates the frame and the menu
    for (auto _ : state) {
        QTemporaryFile copy;
        if (!copy.open())
            return state.SkipWithError("Nothing can be written.");
        const auto saving = hand.document().getPage(1)->document()->writeTo(copy, false);
        for (int i = 0; !saving.isDone(); ++i) {
            hand.take(ToolType::Pan);
            taps.push_back(waitedMs(tap));
            hand.take(ToolType::TextSelect);
            hovers.push_back(waitedMs([&] { hand.mouse(QEvent::MouseMove, {300.0 + i % 100, 400}); }));
            frame(hand.window());
            QCoreApplication::processEvents();
        }
    }
    if (hand.document().selectedElements.isEmpty())
        return state.SkipWithError("Nothing was hit.");
    report(state, std::move(taps), "tap wait, ");
    report(state, std::move(hovers), "hover wait, ");
}
BENCHMARK(tapAndHoverWhileSaving)->Iterations(3)->Unit(benchmark::kMillisecond);

// Draws a selection rectangle around all drawings, and then drags them.
void selectAndDragAnnotations(benchmark::State& state)
{
    Hand hand("0 0 1 rg 0 0 10 10 re f");
    hand.draw(int(state.range(0)));
    std::vector<double> bands;
    std::vector<double> steps;
    // The same steps without the time for painting the frame, because painting is slow without a graphics card.
    std::vector<double> unpainted;
    std::optional<double> before;
    const auto stopWatch = [&] {
        if (before)
            unpainted.push_back(workedMs() - *std::exchange(before, std::nullopt));
    };
    QObject::connect(&hand.window(), &QQuickWindow::beforeRendering, &hand.window(), stopWatch, Qt::DirectConnection);
    for (auto _ : state) {
        hand.take(ToolType::GroupSelect);
        hand.document().selectedElements.clear();
        hand.mouse(QEvent::MouseButtonPress, {580, 700});
        hand.mouse(QEvent::MouseMove, {300, 300});
        hand.mouse(QEvent::MouseMove, {50, 50});
        frame(hand.window());
        bands.push_back(workOfFrameMs(hand.window(), [&] { hand.mouse(QEvent::MouseButtonRelease, {50, 50}); }));
        if (hand.document().selectedElements.count() != state.range(0))
            return state.SkipWithError("Not all are selected.");
        hand.mouse(QEvent::MouseButtonPress, {64, 62});
        for (int i = 0; i < stepCount; ++i) {
            before = workedMs();
            steps.push_back(workOfFrameMs(hand.window(), [&] { hand.mouse(QEvent::MouseMove, {70.0 + i, 62}); }));
        }
        hand.mouse(QEvent::MouseMove, {64, 62});
        hand.mouse(QEvent::MouseButtonRelease, {64, 62});
        hand.settle();
    }
    report(state, std::move(bands), "release, ");
    report(state, std::move(steps), "step, ");
    report(state, std::move(unpainted), "unpainted step, ");
}
BENCHMARK(selectAndDragAnnotations)->Arg(1)->Arg(count)->Iterations(3)->Unit(benchmark::kMillisecond);

// Selects down a page of 6,300 characters, line by line.
void selectText(benchmark::State& state)
{
    QByteArray text = "BT /F 10 Tf 10 TL 60 740 Td\n";
    for (int line = 0; line < 68; ++line)
        text += "(the pen writes on paper while a reader turns some pages and looks for what was said again) Tj T*\n";
    Hand hand(text + "ET");
    hand.take(ToolType::TextSelect);
    std::vector<double> steps;
    for (auto _ : state) {
        hand.mouse(QEvent::MouseButtonPress, {62, 742});
        for (int i = 0; i < stepCount; ++i)
            steps.push_back(
                workOfFrameMs(hand.window(), [&] { hand.mouse(QEvent::MouseMove, {100.0 + i, 742 - i * 6.7}); }));
        hand.mouse(QEvent::MouseButtonRelease, {200, 75});
        hand.settle();
        if (hand.document().selectedText.isEmpty() || hand.document().selectedText.at(0)->toString().size() < 5000)
            return state.SkipWithError("Too little is selected.");
    }
    report(state, std::move(steps), "step, ");
}
BENCHMARK(selectText)->Iterations(3)->Unit(benchmark::kMillisecond);

} // namespace
