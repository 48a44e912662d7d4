#include <benchmark/benchmark.h>
#include <framework/ObservableCollection.h>
#include <framework/UIThread.h>
#include <QBuffer>
#include <QGuiApplication>
#include <QImage>
#include <QQmlComponent>
#include <QQmlEngine>
#include <QQuickItem>
#include <QQuickWindow>
#include <QTimer>
#include <services/CreateImageHandler.h>
#include <time.h>

// Measures the work of the UI thread for each frame while a list of 5,000 images scrolls, and the time to select all of
// them and to open a panel.

using namespace std::chrono_literals;

namespace {

constexpr int itemCount = 5000;
constexpr int frameCount = 300; // five seconds at 60 frames per second
constexpr QSize windowSize(1400, 900);

// Returns the CPU time of this thread, which does not depend on other programs.
double workedMs()
{
    timespec time{};
    clock_gettime(CLOCK_THREAD_CPUTIME_ID, &time);
    return double(time.tv_sec) * 1e3 + double(time.tv_nsec) / 1e6;
}

void showFrame(QQuickWindow& window)
{
    QEvent request(QEvent::UpdateRequest);
    QCoreApplication::sendEvent(&window, &request);
}

class Picture : public NotifyBase {
    Q_OBJECT
    Q_PROPERTY(CreateImageHandler handler READ handler CONSTANT)

public:
    explicit Picture(QByteArray picture) : _picture(std::move(picture)) { }

    CreateImageHandler handler() const
    {
        return [picture = _picture](Dimensions, std::stop_token) -> Task<QByteArray> { co_return picture; };
    }

private:
    const QByteArray _picture;
};

class PictureList {
public:
    PictureList()
    {
        QImage image(113, 160, QImage::Format_RGB32);
        image.fill(Qt::white);
        QBuffer picture;
        image.save(&picture, "PNG");
        std::vector<std::shared_ptr<Picture>> pictures;
        for (int index = 0; index < itemCount; ++index)
            pictures.push_back(std::make_shared<Picture>(picture.data()));
        _items.addRange(std::move(pictures));

        _engine.addImportPath("qrc:/qt/qml");
        QQmlComponent component(&_engine);
        component.setData(R"(
            import QtQuick
            import Quillmark.Toolkit
            ItemList {
                id: list
                isMultiple: true
                itemWidth: 160
                itemHeight: 175
                delegate: ImageListItem {
                    required property int index
                    required property var item
                    width: list.cellWidth
                    height: list.itemHeight
                    title: index + 1
                    choosing: true
                    isSelected: list.isSelected(item)
                    subject: item
                    imageHandler: item.handler
                }
            })",
            {});
        _list.reset(qobject_cast<QQuickItem*>(component.createWithInitialProperties(
            {{"items", QVariant::fromValue(&_items)}, {"selectedItems", QVariant::fromValue(&_selected)}})));
        if (!_list)
            throw Error(component.errorString());
        _window.resize(windowSize);
        _window.show();
        _list->setParentItem(_window.contentItem());
        _list->setSize(windowSize);
        showFrame(_window);
    }

    double workFor(const std::function<void()>& change)
    {
        const double before = workedMs();
        bool isOver = false;
        QTimer::singleShot(16ms, Qt::PreciseTimer, &_window, [&] { isOver = true; });
        change();
        showFrame(_window);
        while (!isOver) // also measures the work for images that finish loading during this frame
            QCoreApplication::processEvents(QEventLoop::WaitForMoreEvents);
        return workedMs() - before;
    }
    void scrollTo(double part)
    {
        auto* const grid = _list->findChild<QQuickItem*>("grid");
        const double length = grid->property("contentHeight").toDouble() - windowSize.height();
        grid->setProperty("contentY", part * length);
    }
    void select(const char* which) { QMetaObject::invokeMethod(_list->property("selection").value<QObject*>(), which); }

private:
    ObservableCollection<std::shared_ptr<Picture>> _items;
    ObservableCollection<std::shared_ptr<Picture>> _selected;
    QQmlEngine _engine;
    QQuickWindow _window;
    std::unique_ptr<QQuickItem> _list;
};

void scrollThroughAllImages(benchmark::State& state)
{
    PictureList list;
    for (auto _ : state) {
        std::vector<double> times;
        for (int i = 1; i <= frameCount; ++i)
            times.push_back(list.workFor([&] { list.scrollTo(double(i) / frameCount); }));
        std::ranges::sort(times);
        state.counters["median ms"] = times[frameCount / 2];
        state.counters["p99 ms"] = times[frameCount * 99 / 100];
        state.counters["worst ms"] = times.back();
    }
}
BENCHMARK(scrollThroughAllImages)->Iterations(1)->Unit(benchmark::kMillisecond);

void selectAll(benchmark::State& state)
{
    PictureList list;
    for (auto _ : state) {
        state.SetIterationTime(list.workFor([&] { list.select("selectAll"); }) / 1000);
        list.workFor([&] { list.select("selectNone"); });
    }
}
BENCHMARK(selectAll)->UseManualTime()->Iterations(20)->Unit(benchmark::kMillisecond);

// Measures the time from creating a panel with 40 rows, such as the settings, until its first frame is drawn.
void openPanelWithRows(benchmark::State& state)
{
    QQmlEngine engine;
    engine.addImportPath("qrc:/qt/qml");
    QQmlComponent component(&engine);
    component.setData(R"(
        import QtQuick
        import Quillmark.Toolkit
        Surface {
            width: 400
            height: rows.height
            Column {
                id: rows
                width: parent.width
                Repeater {
                    model: 40
                    ListItem {
                        required property int index
                        width: rows.width
                        icon.name: "Settings"
                        text: "Row " + index
                        detail: "What it does"
                        Toggle { checked: true }
                    }
                }
            }
        })",
        {});
    QQuickWindow window;
    window.resize(windowSize);
    window.show();
    QCoreApplication::processEvents();
    for (auto _ : state) {
        const double before = workedMs();
        const std::unique_ptr<QObject> panel(component.create());
        if (!panel)
            throw Error(component.errorString());
        qobject_cast<QQuickItem*>(panel.get())->setParentItem(window.contentItem());
        showFrame(window);
        state.SetIterationTime((workedMs() - before) / 1000);
    }
}
BENCHMARK(openPanelWithRows)->UseManualTime()->Iterations(20)->Unit(benchmark::kMillisecond);

} // namespace

int main(int argc, char** argv)
{
    QGuiApplication application(argc, argv);
    UIThread::initialize();
    benchmark::Initialize(&argc, argv);
    benchmark::RunSpecifiedBenchmarks();
}

#include "ListBenchmark.moc"
