#include "../support/ShownProgram.h"

#include <context/IAppContext.h>
#include <context/settings/ISettings.h>
#include <context/tools/ITools.h>
#include <document/DataShapes.h>
#include <QPointingDevice>

// Measures the latency of the whole program while the user writes with a pen, and the hand rests on the screen.

using namespace std::chrono_literals;

namespace {

using Clock = std::chrono::steady_clock;

double msSince(Clock::time_point start)
{
    return std::chrono::duration<double, std::milli>(Clock::now() - start).count();
}

void waitUntil(Clock::time_point end)
{
    bool isOver = false;
    const auto left = std::chrono::ceil<std::chrono::milliseconds>(end - Clock::now());
    QTimer::singleShot(std::max(0ms, left), Qt::PreciseTimer, qApp, [&] { isOver = true; });
    while (!isOver)
        QCoreApplication::processEvents(QEventLoop::WaitForMoreEvents);
}

enum class Step { Begin, GoOn, End };

// Simulates a hand that writes with a pen. Its palm touches the screen while the pen does.
class WritingHand {
public:
    explicit WritingHand(QQuickWindow& window) : _window(window) { }

    void write(Step step, const QPointF& place, double pressure)
    {
        constexpr QEvent::Type penEvents[] = {QEvent::TabletPress, QEvent::TabletMove, QEvent::TabletRelease};
        constexpr QEvent::Type touchEvents[] = {QEvent::TouchBegin, QEvent::TouchUpdate, QEvent::TouchEnd};
        constexpr QEventPoint::State states[] = {QEventPoint::Pressed, QEventPoint::Updated, QEventPoint::Released};
        const auto index = static_cast<std::size_t>(step);

        QList<QEventPoint> palm;
        for (int i = 0; i < 3; ++i) {
            const QPointF touch = place + QPointF(60 + 25 * i, 80 + 15 * i);
            palm.emplace_back(i, states[index], touch, _window.mapToGlobal(touch));
        }
        QTouchEvent touch(touchEvents[index], &_screen, Qt::NoModifier, palm);
        send(touch);
        QTabletEvent tip(penEvents[index], &_pen, place, _window.mapToGlobal(place), pressure, 0, 0, 0, 0, 0,
            Qt::NoModifier, step == Step::GoOn ? Qt::NoButton : Qt::LeftButton,
            step == Step::End ? Qt::NoButton : Qt::LeftButton);
        send(tip);
    }

private:
    void send(QPointerEvent& event)
    {
        event.setTimestamp(static_cast<quint64>(msSince(_start)));
        QCoreApplication::sendEvent(&_window, &event);
    }

    using Capability = QInputDevice::Capability;
    QQuickWindow& _window;
    Clock::time_point _start = Clock::now();
    QPointingDevice _pen{QStringLiteral("pen"), 7, QInputDevice::DeviceType::Stylus, QPointingDevice::PointerType::Pen,
        Capability::Position | Capability::Pressure, 1, 3};
    QPointingDevice _screen{QStringLiteral("screen"), 8, QInputDevice::DeviceType::TouchScreen,
        QPointingDevice::PointerType::Finger, Capability::Position, 10, 0};
};

// Writes words for five seconds, each as a stroke of small loops, in lines across the page. Reports the time from a pen
// event to the frame that shows it, and the work of the UI thread for each frame.
void write(benchmark::State& state, ShownProgram& program)
{
    constexpr int sampleCount = 1200;
    constexpr int samplesPerWord = 100;
    constexpr int lastSampleOfWord = 80; // during the remaining samples, the hand moves to the next word
    constexpr int samplesPerFrame = 4;
    constexpr auto sampleInterval = 4167us;

    program.workspace().presentation().context.tools().selectTool(ToolType::Pen1);
    WritingHand hand(program.window);
    std::vector<Clock::time_point> pendingSamples;
    std::vector<double> delays;
    std::vector<double> work;
    int frameCount = 0;
    const auto shown = QObject::connect(&program.window, &QQuickWindow::frameSwapped, [&] {
        ++frameCount;
        for (const auto& sample : std::exchange(pendingSamples, {}))
            delays.push_back(msSince(sample));
    });
    for (auto _ : state) {
        const auto start = Clock::now();
        double worked = workedMs();
        for (int i = 0; i < sampleCount; ++i) {
            const int word = i / samplesPerWord;
            const int sample = i % samplesPerWord;
            const double t = sample * 0.15;
            const QPointF place(
                450 + 90 * (word % 4) + 3 * t + 6 * std::cos(t), 250 + 40 * (word / 4) + 8 * std::sin(t));
            if (sample <= lastSampleOfWord) {
                pendingSamples.push_back(Clock::now());
                hand.write(sample == 0               ? Step::Begin
                        : sample == lastSampleOfWord ? Step::End
                                                     : Step::GoOn,
                    place, 0.5 + 0.3 * std::sin(t * 0.3));
            }
            waitUntil(start + (i + 1) * sampleInterval);
            if (i % samplesPerFrame == samplesPerFrame - 1) {
                const double now = workedMs();
                work.push_back(now - std::exchange(worked, now));
            }
        }
    }
    QObject::disconnect(shown);
    report(state, std::move(delays), "shown after, ");
    report(state, std::move(work), "work, ");
    state.counters["frames"] = frameCount;
}

constexpr auto square = "0 0 1 rg 100 100 200 200 re f";

void writing(benchmark::State& state)
{
    const PagesFile file(20, square);
    ShownProgram program(file.path());
    write(state, program);
}
BENCHMARK(writing)->Iterations(1)->Unit(benchmark::kMillisecond);

// Measures writing on a page with 5,000 annotations, which are also listed in an open panel.
void writingAmongMany(benchmark::State& state)
{
    const PagesFile file(1, square);
    ShownProgram program(file.path());
    DocVM& document = program.document();
    std::vector<std::shared_ptr<IPdfElement>> records;
    for (int i = 0; i < 5000; ++i) {
        const Rectangle2D bounds(Point2D(50 + i % 100 * 5, 50 + i / 100 * 10), 4, 8);
        records.push_back(DataRectangle::createNew(document.getPage(1), bounds, 1, 0xFFFF0000, 0));
    }
    await(document.getDataEditor()->addElements(records));
    WorkspaceViewModel& workspace = program.workspace();
    workspace.menuVM()->commandShowMarkupHistory.execute();
    workspace.presentation().context.settings().isSubMenuPinned.set(true);
    await(delay(3s));
    write(state, program);
}
BENCHMARK(writingAmongMany)->Iterations(1)->Unit(benchmark::kMillisecond);

// Measures writing on a complex page, which is still being rendered at four times its size.
void writingOnHeavyPage(benchmark::State& state)
{
    const PagesFile file(1, mapPage());
    ShownProgram program(file.path());
    program.document().setScale(4);
    write(state, program);
}
BENCHMARK(writingOnHeavyPage)->Iterations(1)->Unit(benchmark::kMillisecond);

} // namespace
