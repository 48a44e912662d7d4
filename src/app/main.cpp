#include "Picture.h"
#include "Program.h"

#include <drawing/CanvasService.h>
#include <framework/Logger.h>
#include <framework/Memory.h>
#include <framework/UIThread.h>
#include <geometry/FrameworkSettings.h>
#include <pdf/PdfService.h>
#include <platform/ColorScheme.h>
#include <platform/CryptoService.h>
#include <platform/DialogService.h>
#include <platform/FileService.h>
#include <platform/PrintManager.h>
#include <platform/ShareService.h>
#include <platform/SingleInstance.h>
#include <platform/SystemService.h>
#include <platform/TileService.h>
#include <platform/ToastService.h>
#include <QApplication>
#include <QCommandLineParser>
#include <QFileInfo>
#include <QQmlApplicationEngine>
#include <QtQml/qqmlextensionplugin.h>

Q_IMPORT_QML_PLUGIN(Quillmark_FrameworkPlugin)
Q_IMPORT_QML_PLUGIN(Quillmark_GeometryPlugin)
Q_IMPORT_QML_PLUGIN(Quillmark_ServicesPlugin)
Q_IMPORT_QML_PLUGIN(Quillmark_DocumentPlugin)
Q_IMPORT_QML_PLUGIN(Quillmark_ContextPlugin)
Q_IMPORT_QML_PLUGIN(Quillmark_ToolkitPlugin)
Q_IMPORT_QML_PLUGIN(Quillmark_ViewerPlugin)

namespace {

Task<std::shared_ptr<AppContext>> createContext()
{
    AppContextSettings services;
    services.fileService = std::make_shared<FileService>();
    services.pdfService = std::make_shared<PdfService>(std::make_shared<PrintManager>());
    services.systemService = co_await SystemService::createService();
    services.toastService = std::make_shared<ToastService>(QStringLiteral("quillmark"));
    services.shareService = std::make_shared<ShareService>();
    services.cryptoService = std::make_shared<CryptoService>();
    const TileService::Logos logos{
        QStringLiteral("quillmark"), QStringLiteral("quillmark"), QStringLiteral("quillmark")};
    services.tileServiceFactory = [logos] { return std::make_shared<TileService>(logos); };
    services.dialogServiceFactory = [] { return std::make_shared<DialogService>(); };
    co_return co_await AppContext::create(std::move(services));
}

// Brings the window to the front, and opens what a start asks for.
Task<> serve(std::shared_ptr<Program> program, QPointer<QQuickWindow> window, StartRequest request)
{
    if (window) {
        if (!request.activationToken.isEmpty())
            qputenv("XDG_ACTIVATION_TOKEN", request.activationToken.toUtf8()); // Qt shows it to the desktop
        window->setWindowStates(window->windowStates() & ~Qt::WindowMinimized);
        window->raise();
        window->requestActivate();
    }
    co_await program->open(request.files);
    if (!request.tile.isEmpty())
        co_await program->openTile(request.tile);
}

// The program from its start until its window is closed.
Task<> run(QQmlApplicationEngine& engine, StartRequest request, QString picturePath)
{
    std::optional<SingleInstance> instance;
    if (picturePath.isEmpty() && !instance.emplace().tryBecomeFirst()) {
        co_await instance->handOver(std::move(request));
        co_return;
    }
    const auto program = makeShared<Program>(co_await createContext());
    engine.setInitialProperties({{QStringLiteral("program"), QVariant::fromValue(program.get())}});
    engine.load(QUrl(QStringLiteral("qrc:/qt/qml/Quillmark/App/MainWindow.qml")));
    // Goes before the state that it shows, also after a failure.
    const std::unique_ptr<QQuickWindow> window(qobject_cast<QQuickWindow*>(engine.rootObjects().value(0)));
    if (!window)
        throw InvalidOperationError(QStringLiteral("The window could not be made."));

    const TaskSource<> closed;
    QObject::connect(window.get(), &QWindow::visibleChanged, window.get(), [closed](bool isVisible) {
        if (!isVisible)
            closed.complete();
    });
    const auto opening = serve(program, nullptr, std::move(request));
    if (instance) {
        const auto serveLater = [program, shown = QPointer(window.get())](
                                    const StartRequest& later) { serve(program, shown, later).forget(); };
        instance->serve(serveLater);
    }
    co_await opening;
    if (!picturePath.isEmpty()) {
        co_await takePicture(*window, picturePath);
        window->close();
    }
    co_await closed.task();
    instance.reset(); // who starts the program now gets a window of its own
    try {
        co_await program->suspend();
    } catch (...) {
        Logger::write(std::current_exception(), true); // the working copies are there all the same
    }
}

Task<> runAndQuit(QQmlApplicationEngine& engine, StartRequest request, QString picturePath)
{
    int exitCode = 0;
    QString message;
    try {
        co_await run(engine, std::move(request), picturePath);
    } catch (...) {
        Logger::write(std::current_exception(), false);
        message = failureText(std::current_exception());
        qCritical("%s", qUtf8Printable(message));
        exitCode = 1;
    }
    if (exitCode != 0 && picturePath.isEmpty()) // whoever clicked on an icon sees no terminal
        co_await DialogService().send(QStringLiteral("Quillmark cannot start"), message, QStringLiteral("Close"));
    const auto quit = [exitCode] { QCoreApplication::exit(exitCode); };
    QMetaObject::invokeMethod(qApp, quit, Qt::QueuedConnection); // before the event loop runs, it could not end
}

} // namespace

int main(int argc, char** argv)
{
    shareHeaps();
    QCoreApplication::setAttribute(Qt::AA_CompressHighFrequencyEvents, false); // a pen's every point counts
    QApplication application(argc, argv);
    QApplication::setApplicationName(QStringLiteral("quillmark"));
    QApplication::setApplicationDisplayName(QStringLiteral("Quillmark"));
    QApplication::setApplicationVersion(QStringLiteral(QUILLMARK_VERSION));
    QApplication::setDesktopFileName(QStringLiteral("quillmark"));
    QApplication::setQuitOnLastWindowClosed(false); // work in progress is stored first
    UIThread::initialize();
    FrameworkSettings::setCanvas(std::make_shared<CanvasService>());

    QCommandLineParser arguments;
    arguments.setApplicationDescription(QStringLiteral("Reads PDF files, and writes on them as on paper."));
    arguments.addHelpOption();
    arguments.addVersionOption();
    const QCommandLineOption picture(QStringLiteral("picture"),
        QStringLiteral("Write a picture of the window to this file, and end."), QStringLiteral("file"));
    arguments.addOption(picture);
    const QCommandLineOption tile(
        QStringLiteral("tile"), QStringLiteral("Open the document that a launcher leads to."), QStringLiteral("token"));
    arguments.addOption(tile);
    arguments.addPositionalArgument(QStringLiteral("files"), QStringLiteral("PDF files and pictures to open."));
    arguments.process(application);

    const ColorScheme colours;
    QQmlApplicationEngine engine;
    engine.addImportPath(QStringLiteral("qrc:/qt/qml"));
    StartRequest request{
        .tile = arguments.value(tile), .activationToken = qEnvironmentVariable("XDG_ACTIVATION_TOKEN")};
    for (const auto& file : arguments.positionalArguments())
        request.files << QFileInfo(file).absoluteFilePath();
    runAndQuit(engine, std::move(request), arguments.value(picture)).forget();
    return QApplication::exec();
}
