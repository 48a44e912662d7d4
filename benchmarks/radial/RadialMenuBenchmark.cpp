#include "../viewer/ShownDocument.h"
#include "Bootstrapper.h"

#include <benchmark/benchmark.h>
#include <context/files/IFiles.h>
#include <drawing/CanvasService.h>
#include <framework/UIThread.h>
#include <geometry/FrameworkSettings.h>
#include <QApplication>
#include <QQmlComponent>
#include <QQmlEngine>
#include <QtQml/qqmlextensionplugin.h>

Q_IMPORT_QML_PLUGIN(Quillmark_FrameworkPlugin)
Q_IMPORT_QML_PLUGIN(Quillmark_GeometryPlugin)
Q_IMPORT_QML_PLUGIN(Quillmark_ServicesPlugin)
Q_IMPORT_QML_PLUGIN(Quillmark_DocumentPlugin)
Q_IMPORT_QML_PLUGIN(Quillmark_ContextPlugin)
Q_IMPORT_QML_PLUGIN(Quillmark_PresentationPlugin)
Q_IMPORT_QML_PLUGIN(Quillmark_ToolkitPlugin)
Q_IMPORT_QML_PLUGIN(Quillmark_ViewerPlugin)
Q_IMPORT_QML_PLUGIN(Quillmark_RadialPlugin)
Q_IMPORT_QML_PLUGIN(Quillmark_ViewsPlugin)

// The menu of tools opens over a page that is still being drawn, frame by frame: how long the UI thread works for each.

namespace {

void click(QQuickWindow& window, const QPointF& point)
{
    for (const auto type : {QEvent::MouseButtonPress, QEvent::MouseButtonRelease}) {
        const auto buttons = type == QEvent::MouseButtonPress ? Qt::LeftButton : Qt::NoButton;
        QMouseEvent event(type, point, window.mapToGlobal(point), Qt::LeftButton, buttons, Qt::NoModifier);
        QCoreApplication::sendEvent(&window, &event);
    }
}

void openingOverAPageThatIsDrawn(benchmark::State& state)
{
    constexpr int openings = 30;
    constexpr int framesOfOne = 14; // a little more than it moves
    const PagesFile file(1, mapPage());
    Bootstrapper program(Answers::None);
    await(program.executeStrappingOfBoot());
    auto& workspace = *program.workspace();
    QQmlEngine engine;
    engine.addImportPath("qrc:/qt/qml");
    QQmlComponent component(&engine);
    component.setData("import Quillmark.Views\nWorkspace { }", {});
    QQuickWindow window;
    window.resize(1200, 900);
    window.show();
    const std::unique_ptr<QObject> view(
        component.createWithInitialProperties({{"viewModel", QVariant::fromValue(&workspace)}}));
    auto& item = *qobject_cast<QQuickItem*>(view.get());
    item.setParentItem(window.contentItem());
    item.setSize(window.size());
    await(workspace.activate());
    await(program.context().files().open(UserFile::create(workspace.presentation().fileAt(file.path())), true));
    await(delay(std::chrono::seconds(2)));

    const auto& centre = *item.findChild<QQuickItem*>("centre");
    const auto toggle = [&] { click(window, centre.mapToScene(centre.boundingRect().center())); };
    const auto rest = [&] {
        for (int i = 0; i < framesOfOne; ++i)
            workOfFrameMs(window, [] { });
    };
    toggle();
    rest();
    for (auto _ : state) {
        std::vector<double> times;
        for (int i = 0; i < openings; ++i) {
            workspace.commandSetZoom.execute(i % 2 ? 100 : 120); // all tiles are drawn anew
            workOfFrameMs(window, [] { });
            times.push_back(workOfFrameMs(window, toggle));
            for (int frame = 1; frame < framesOfOne; ++frame)
                times.push_back(workOfFrameMs(window, [] { }));
            toggle();
            rest();
        }
        std::ranges::sort(times);
        state.counters["median ms"] = times[times.size() / 2];
        state.counters["p99 ms"] = times[times.size() * 99 / 100];
        state.counters["worst ms"] = times.back();
    }
    item.setParentItem(nullptr);
}
BENCHMARK(openingOverAPageThatIsDrawn)->Iterations(1)->Unit(benchmark::kMillisecond);

} // namespace

int main(int argc, char** argv)
{
    const QTemporaryDir folder;
    for (const char* name : {"XDG_DATA_HOME", "XDG_CONFIG_HOME", "XDG_CACHE_HOME", "XDG_STATE_HOME"})
        qputenv(name, folder.filePath(name).toUtf8());
    QApplication application(argc, argv);
    UIThread::initialize();
    FrameworkSettings::setCanvas(std::make_shared<CanvasService>());
    benchmark::Initialize(&argc, argv);
    benchmark::RunSpecifiedBenchmarks();
}
