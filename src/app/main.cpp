#include "AppWindow.h"
#include "OtherScreen.h"
#include "Screenshot.h"

#include <csignal>
#include <cstdlib>
#include <drawing/CanvasService.h>
#include <framework/Delay.h>
#include <framework/Logger.h>
#include <framework/Memory.h>
#include <framework/Steps.h>
#include <framework/UIThread.h>
#include <geometry/FrameworkSettings.h>
#include <platform/ColorScheme.h>
#include <platform/DialogService.h>
#include <platform/PrintManager.h>
#include <platform/SessionEvents.h>
#include <platform/SingleInstance.h>
#include <platform/X11Pens.h>
#include <QApplication>
#include <QCommandLineParser>
#include <QDir>
#include <QElapsedTimer>
#include <QFileInfo>
#include <QIcon>
#include <QLibrary>
#include <QOpenGLContext>
#include <QPainter>
#include <QScreen>
#include <QStandardPaths>
#include <QStorageInfo>
#include <QSvgRenderer>
#include <QUrl>
#include <set>
#include <string_view>
#include <thread>
#include <toolkit/UserActivity.h>

namespace {

// Prefix of the argument with the `StartSwitches`. It is not a registered URL scheme, so links cannot use it.
const QString switchesScheme = QStringLiteral("quillmark:");

Task<> handleRequest(App& app, StartRequest request)
{
    if (!request.action.isEmpty())
        co_await app.processVoiceCommands(request.action, request.texts);
    else if (request.files.isEmpty())
        co_await app.onLaunched(request.tile);
    else if (request.areShared)
        co_await app.onShareTargetActivated(request.files);
    else
        co_await app.onFileActivated(request.files);
}

// Handles a request that another process forwards, because the user has started the program again while it is running.
// Brings the window to the front before anything is opened.
Task<> handleLaterRequest(App& app, AppWindow& window, StartRequest request)
{
    co_await app.onLaunched();
    window.raise(request.activationToken);
    if (!request.files.isEmpty() || !request.tile.isEmpty() || !request.action.isEmpty())
        co_await handleRequest(app, std::move(request));
}

// Returns the absolute path of a command line argument. Some programs pass file URLs.
QString absolutePath(const QString& file)
{
    const QUrl address(file);
    const QFileInfo found(address.isLocalFile() ? address.toLocalFile() : file);
    if (file.contains(QStringLiteral("://")) && !address.isLocalFile() && !found.exists())
        throw InvalidOperationError(
            QStringLiteral("“%1” is an address, and only files can be opened. Download it first.").arg(file));
    return found.absoluteFilePath();
}

// Waits until the workspace is shown. Returns false if the user closes the window before that.
Task<bool> hasLaunched(const App& app)
{
    try {
        co_await app.launched();
        co_return true;
    } catch (const CanceledError&) {
        co_return false;
    }
}

// Whether the home folder is in memory (tmpfs), as in a guest session, so that it is lost on logout. Also checks the
// data folder, which may be on a disk.
Task<bool> isHomeInMemory()
{
    const auto isInMemory = [](const QString& folder) { return QStorageInfo(folder).fileSystemType() == "tmpfs"; };
    co_await toPool();
    co_return isInMemory(QStandardPaths::writableLocation(QStandardPaths::GenericDataLocation))
        && isInMemory(QDir::homePath());
}

// Whether the program may end with unsaved documents. Usually the next start restores them. If the home folder is in
// memory, they would be lost, so the user is asked to save them.
Task<bool> confirmUnsavedDocuments(const Bootstrapper& bootstrapper)
{
    auto& documents = bootstrapper.context().documents();
    const auto isUnsaved = [](const auto& tab) { return tab->hasUnsavedChanges.value(); };
    if (!bootstrapper.hasUser() || !std::ranges::any_of(documents.tabbedDocs(), isUnsaved)
        || !co_await isHomeInMemory())
        co_return true;
    const auto answer = co_await documents.removeAllContextDocs();
    co_return answer.isSuccessful();
}

void waitForPool(int timeoutMs)
{
    QElapsedTimer time;
    time.start();
    while (isPoolBusy() && !time.hasExpired(timeoutMs))
        std::this_thread::sleep_for(std::chrono::milliseconds(10));
}

// Waits for the thread pool, because its tasks may use objects that are destroyed afterwards. Waits for print jobs as
// long as necessary. Other tasks may never finish, for example drawing a malformed page. After five seconds, the
// process exits without them, because all documents are stored by then.
void endPool(int exitCode)
{
    do
        waitForPool(5000);
    while (isPoolBusy() && PrintManager::isPrinting());
    if (isPoolBusy())
        std::_Exit(exitCode);
    closePool();
}

bool hasGraphicsCard()
{
    return !QDir(QStringLiteral("/dev/dri")).entryList({QStringLiteral("renderD*")}, QDir::System).isEmpty();
}

// Selects Qt's software renderer if there is no graphics card, because it is faster than software OpenGL. Does the same
// if OpenGL does not work, for example after a driver update or over a remote connection, because Qt would end the
// program.
void chooseRenderer()
{
    if (!hasGraphicsCard() || !QOpenGLContext().create())
        QQuickWindow::setGraphicsApi(QSGRendererInterface::Software);
}

// Waits for all tasks, and reports those that fail.
Task<> reportFailures(std::vector<Task<>> tasks)
{
    const auto failures = co_await failuresOf(std::move(tasks));
    for (const auto& failure : failures)
        reportFailure(failure);
}

// Runs the program until its window is closed or the session ends.
Task<> run(StartRequest request, QString switches, QString screenshotPath)
{
    std::ranges::transform(request.files, request.files.begin(), absolutePath);
    if (screenshotPath.isEmpty() && !co_await offerTakeover())
        co_return;
    std::optional<SingleInstance> instance;
    if (screenshotPath.isEmpty() && !instance.emplace().tryBecomeFirst() && co_await instance->forwardRequest(request))
        co_return;
    chooseRenderer();
    TaskSource<> end;
    const auto endProgram = [&end] { end.complete(); };
    Bootstrapper bootstrapper(
        screenshotPath.isEmpty() ? Interaction::User : Interaction::None, makeShared<UserActivity>());
    AppWindow window(bootstrapper, endProgram);
    App app(bootstrapper, window);
    const auto first = switches.isEmpty() ? completedTask() : app.onActivated(switches);
    std::vector<Task<>> openings{handleRequest(app, std::move(request))};
    bool isSignalled = false; // a signal has ended the program, so there may be no user to answer dialogs
    std::optional<SessionEvents> session;
    const auto shutDown = [&] {
        // Waits until the thumbnails of recent files are rendered. While a file is being read, its data folder contains
        // a file `Opening.txt`. If that still exists at the next start, the program assumes that reading has crashed.
        if (!PrintManager::isPrinting())
            waitForPool(2000);
        session.reset(); // from now on, signals end the process at once, even while it is printing
        bootstrapper.context().releaseData();
        endPool(EXIT_SUCCESS);
    };
    if (!co_await hasLaunched(app)) {
        co_await withLoggedFailure(bootstrapper.context().suspend());
        co_return shutDown();
    }
    const auto handleOthers = [&](const StartRequest& later) {
        std::erase_if(openings, [](const Task<>& opening) { return opening.isDone(); });
        openings.push_back(handleLaterRequest(app, window, later));
    };
    if (instance)
        instance->serve(handleOthers);
    QObject::connect(window.window().screen(), &QScreen::primaryOrientationChanged, &window.window(),
        [&](Qt::ScreenOrientation orientation) { app.onOrientationChanged(orientation); });
    const auto onSessionEnd = [&](bool isSignal) {
        isSignalled = isSignal;
        endProgram();
    };
    session.emplace(SessionEvents::Handlers{
        .end = onSessionEnd, .sleep = [&] { return app.onBeforeSleep(); }, .wake = [&] { return app.onResuming(); }});
    if (!screenshotPath.isEmpty()) {
        co_await openings.front();
        co_await saveScreenshot(window.window(), screenshotPath);
        endProgram();
    }
    QDeadlineTimer reportsEnd; // time limit for sending reports, including those that `onSuspending` sends
    while (true) {
        co_await end.task();
        instance.reset(); // the next start of the program opens its own window
        // After a signal, the window is still open. Closing it makes `FocusKeeper` commit the word that an input method
        // is composing, which would be lost otherwise.
        window.window().close();
        // Waits for files that are still being opened, because these tasks use objects that are destroyed below.
        openings = {reportFailures(std::move(openings))};
        (void)co_await isDoneWithin(std::chrono::seconds(2), openings.front());
        reportsEnd = ReportQueue::flushTimeout;
        if (co_await app.onSuspending() && (isSignalled || co_await confirmUnsavedDocuments(bootstrapper)))
            break;
        end = {};
        isSignalled = false;
        instance.emplace().tryBecomeFirst();
        instance->serve(handleOthers);
        window.window().show();
        co_await app.onResuming();
    }
    co_await bootstrapper.reporting().flush(reportsEnd);
    shutDown();
}

Task<> runAndQuit(StartRequest request, QString switches, QString screenshotPath)
{
    int exitCode = 0;
    QString message;
    try {
        co_await run(std::move(request), std::move(switches), screenshotPath);
    } catch (...) {
        Logger::write(std::current_exception(), false);
        message = textForUser(std::current_exception());
        qCritical("%s", qUtf8Printable(message));
        exitCode = 1;
    }
    if (exitCode != 0 && screenshotPath.isEmpty()) // there may be no terminal that shows the message
        co_await DialogService().send(QStringLiteral("Quillmark cannot start"), message, QStringLiteral("Close"));
    UIThread::close();
    const auto quit = [exitCode] { QCoreApplication::exit(exitCode); };
    QMetaObject::invokeMethod(qApp, quit, Qt::QueuedConnection); // exit() needs the event loop
}

// Makes Qt use the desktop portal on KDE, because that shows KDE's own file dialogs.
void choosePlatformTheme()
{
    constexpr auto theme = "QT_QPA_PLATFORMTHEME";
    if (qgetenv("XDG_CURRENT_DESKTOP").contains("KDE") && !qEnvironmentVariableIsSet(theme))
        qputenv(theme, "xdgdesktopportal");
}

// Copies the activation token from DESKTOP_STARTUP_ID to the newer variable XDG_ACTIVATION_TOKEN. GNOME 43 sets only
// the old variable, and GTK, which Qt loads on GNOME, removes the old variable from the environment.
void chooseActivationToken()
{
    constexpr auto token = "XDG_ACTIVATION_TOKEN";
    if (qEnvironmentVariableIsSet("WAYLAND_DISPLAY") && !qEnvironmentVariableIsSet(token))
        qputenv(token, qgetenv("DESKTOP_STARTUP_ID"));
}

// Applies GNOME's "Large Text" on Wayland, where Qt ignores it. Reads the setting with libdconf, because a request to
// the desktop portal takes much longer. Does nothing without a graphics card, because Qt's software renderer would
// leave black lines on high-DPI screens.
void chooseTextSize()
{
    constexpr auto dotsPerInch = "QT_WAYLAND_FORCE_DPI";
    if (!qgetenv("XDG_CURRENT_DESKTOP").contains("GNOME") || !qEnvironmentVariableIsSet("WAYLAND_DISPLAY")
        || qEnvironmentVariableIsSet(dotsPerInch) || !hasGraphicsCard())
        return;
    QLibrary settings(QStringLiteral("dconf"), 1);
    const auto open = reinterpret_cast<void* (*)()>(settings.resolve("dconf_client_new"));
    const auto read = reinterpret_cast<void* (*)(void*, const char*)>(settings.resolve("dconf_client_read"));
    const auto toNumber = reinterpret_cast<double (*)(void*)>(settings.resolve("g_variant_get_double"));
    const auto release = reinterpret_cast<void (*)(void*)>(settings.resolve("g_variant_unref"));
    if (!open || !read || !toNumber || !release)
        return;
    void* const value = read(open(), "/org/gnome/desktop/interface/text-scaling-factor");
    if (!value) // the setting was never changed
        return;
    const double factor = toNumber(value);
    release(value);
    if (factor >= 0.5 && factor <= 3) // the range that GNOME accepts
        qputenv(dotsPerInch, QByteArray::number(qRound(96 * factor)));
}

// Renders the SVG icon, because QIcon can only read SVG files if Qt's plugin for them is installed.
QIcon drawIcon()
{
    QPixmap icon(128, 128);
    icon.fill(Qt::transparent);
    QPainter painter(&icon);
    QSvgRenderer(QStringLiteral(":/quillmark.svg")).render(&painter);
    return icon;
}

class Arguments : public QCommandLineParser {
public:
    const QCommandLineOption screenshot{QStringLiteral("picture"),
        QStringLiteral("Save a picture of the window to this file and exit."), QStringLiteral("file")};
    const QCommandLineOption tile{
        QStringLiteral("tile"), QStringLiteral("Open the document that a shortcut leads to."), QStringLiteral("token")};
    const QCommandLineOption share{
        QStringLiteral("share"), QStringLiteral("Open files that another application shares.")};
    const QCommandLineOption action{QStringLiteral("action"),
        QStringLiteral("Run an action with the arguments that follow: CreateSinglePage SIZE, CreateMultiPage SIZE "
                       "COUNT, OpenRecent."),
        QStringLiteral("name")};

    Arguments()
    {
        setApplicationDescription(QStringLiteral("Read and annotate PDF files."));
        addHelpOption();
        addVersionOption();
        addOptions({screenshot, tile, share, action});
        addPositionalArgument(
            QStringLiteral("files"), QStringLiteral("PDF files and pictures to open."), QStringLiteral("[files …]"));
    }
};

// Whether the user asks for the help or the version. These are printed even without a display.
bool isInfoRequested(int argc, char** argv)
{
    static const std::set<std::string_view> infoOptions{"-h", "--help", "--help-all", "-v", "--version"};
    return std::any_of(argv, argv + argc, [](const char* argument) { return infoOptions.contains(argument); });
}

} // namespace

int main(int argc, char** argv)
{
    limitMallocArenas();
    std::signal(SIGXFSZ, SIG_IGN); // makes writing fail at the file size limit, instead of ending the program
    choosePlatformTheme();
    chooseActivationToken();
    chooseTextSize();
    // Turns off subpixel antialiasing, which would draw colored edges around text, for example in form fields.
    qputenv("QSG_DISTANCEFIELD_ANTIALIASING", "gray");
    QApplication::setApplicationName(QStringLiteral("quillmark"));
    QApplication::setApplicationVersion(QStringLiteral(QUILLMARK_VERSION));
    Arguments arguments;
    if (isInfoRequested(argc, argv))
        arguments.process(QCoreApplication(argc, argv));
    QApplication application(argc, argv);
    QApplication::setApplicationDisplayName(QStringLiteral("Quillmark"));
    QApplication::setDesktopFileName(QStringLiteral("quillmark"));
    QApplication::setWindowIcon(drawIcon());
    QApplication::setQuitOnLastWindowClosed(false); // the program ends only after the documents are stored
    UIThread::initialize();
    FrameworkSettings::setCanvas(std::make_shared<CanvasService>());
    arguments.process(application);

    X11Pens pens;
    if (X11Pens::isNeeded())
        application.installNativeEventFilter(&pens);
    const ColorScheme colorScheme;
    StartRequest request{.areShared = arguments.isSet(arguments.share),
        .tile = arguments.value(arguments.tile),
        .action = arguments.value(arguments.action),
        .activationToken = qEnvironmentVariable("XDG_ACTIVATION_TOKEN")};
    QString switches;
    for (const auto& argument : arguments.positionalArguments()) {
        if (!request.action.isEmpty())
            request.texts << argument;
        else if (argument.startsWith(switchesScheme))
            switches += argument;
        else
            request.files << argument;
    }
    runAndQuit(std::move(request), switches, arguments.value(arguments.screenshot)).forget();
    const int exitCode = QApplication::exec();
    endPool(exitCode); // only needed if `run` has ended early, for example after an error
    return exitCode;
}
