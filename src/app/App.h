#pragma once

#include "Bootstrapper.h"

#include <presentation/start/SplashViewModel.h>

// Interface of the main window, which tests of `App` replace with a fake.
class IAppWindow {
public:
    virtual ~IAppWindow() = default;

    virtual void load() = 0; // starts to load the QML files, which does not need the workspace
    virtual void show(SplashViewModel& splash) = 0; // shown until there is a workspace
    virtual void show(WorkspaceViewModel& workspace) = 0;
};

// Handles everything that the desktop requests from the program, for example to open files or to end. The first request
// creates the workspace and the window, and later requests wait until that is done.
class App {
public:
    App(Bootstrapper& bootstrapper, IAppWindow& window) : _bootstrapper(bootstrapper), _window(window) { }

    // Called when the program is started without files. `tile` is the token of a document if its desktop shortcut was
    // used.
    Task<> onLaunched(QString tile = {});
    Task<> onFileActivated(QStringList paths);
    Task<> onShareTargetActivated(QStringList paths);
    // Starts the program with an argument "quillmark:…", which changes settings (see `StartSwitches`). Does nothing if
    // the program is already running.
    Task<> onActivated(QString argument);
    // Runs a command by its name, for example "CreateMultiPage" with the texts "A4" and "3".
    Task<> processVoiceCommands(QString name, QStringList texts);

    // Finishes when the workspace is ready. Fails with a `CanceledError` if the user closes the window before.
    Task<> launched() const { return _launched.task(); }

    // Stores everything, so that the program can end. Returns false if the user cancels that.
    Task<bool> onSuspending();
    Task<> onResuming();
    Task<> onBeforeSleep(); // stores all documents, because the computer may not wake up again
    void onOrientationChanged(Qt::ScreenOrientation orientation); // the user has rotated the tablet

private:
    // Starts the program, and opens `files` while the window is created. If the program is already running or
    // starting, waits for the start, ignores `files` and returns false.
    Task<bool> ensureAppIsLaunched(StartSwitches switches = {}, QStringList files = {});
    Task<> showSplashWhileBooting(Task<> booting);
    Task<> showSplash(std::stop_token booted);
    Task<> playSplash();
    static WorkspaceViewModel::Files filesAt(const QStringList& paths);
    Task<> openFiles(QStringList paths, FileOpenMethod method);
    Task<> createDocument(PaperSize size, quint32 pageCount);
    bool isRunning() const { return launched().isDone() && !launched().isFailed(); }
    WorkspaceViewModel& workspace() { return *_bootstrapper.workspace(); }

    Bootstrapper& _bootstrapper;
    IAppWindow& _window;
    bool _hasBegunLaunch = false;
    const std::shared_ptr<SplashViewModel> _splash = makeShared<SplashViewModel>();
    const TaskSource<> _launched;
};
