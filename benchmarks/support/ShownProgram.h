#pragma once

#include "../viewer/ShownDocument.h"
#include "Bootstrapper.h"

#include <context/documents/IDocuments.h>
#include <context/files/IFiles.h>
#include <drawing/CanvasService.h>
#include <framework/UIThread.h>
#include <geometry/FrameworkSettings.h>
#include <QApplication>
#include <QQmlComponent>
#include <QQmlEngine>

// Runs the whole program, with a file open in its window.
class ShownProgram {
public:
    explicit ShownProgram(const QString& path, QSize size = {1200, 900})
    {
        await(_program.executeStrappingOfBoot());
        _engine.addImportPath("qrc:/qt/qml");
        QQmlComponent component(&_engine);
        component.setData("import Quillmark.Views\nWorkspace { }", {});
        window.resize(size);
        window.show();
        _view.reset(qobject_cast<QQuickItem*>(
            component.createWithInitialProperties({{"viewModel", QVariant::fromValue(&workspace())}})));
        _view->setParentItem(window.contentItem());
        _view->setSize(size);
        await(workspace().activate());
        await(_program.context().files().open(UserFile::create(workspace().presentation().fileAt(path)), true));
        await(delay(std::chrono::seconds(2)));
    }
    ~ShownProgram()
    {
        _view.reset();
        await(_program.context().documents().removeContextDoc(document().contextDoc(), true));
        await(workspace().disposeAsync());
    }

    WorkspaceViewModel& workspace() const { return *_program.workspace(); }
    DocVM& document() const { return *workspace().documentVM(); }
    QQuickItem& item(const char* name) const { return *_view->findChild<QQuickItem*>(name); }

    QQuickWindow window;

private:
    Bootstrapper _program{Interaction::None};
    QQmlEngine _engine;
    std::unique_ptr<QQuickItem> _view;
};

// Runs the benchmarks with temporary data folders, not those of the user. Call it in `main`.
inline void runBenchmarks(int argc, char** argv)
{
    const QTemporaryDir folder;
    for (const char* name : {"XDG_DATA_HOME", "XDG_CONFIG_HOME", "XDG_CACHE_HOME", "XDG_STATE_HOME"})
        qputenv(name, folder.filePath(name).toUtf8());
    const QApplication application(argc, argv);
    UIThread::initialize();
    FrameworkSettings::setCanvas(std::make_shared<CanvasService>());
    benchmark::Initialize(&argc, argv);
    benchmark::RunSpecifiedBenchmarks();
}
