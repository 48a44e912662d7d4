#pragma once

#include "Bootstrapper.h"

#include <presentation/start/SplashViewModel.h>

// The program's window, as the program itself sees it.
class IAppWindow {
public:
    virtual ~IAppWindow() = default;

    virtual void load() = 0; // what takes its time and needs no workspace
    virtual void show(SplashViewModel& splash) = 0; // until there is a workspace to show
    virtual void show(WorkspaceViewModel& workspace) = 0;
};

// What the desktop asks of the program, from its first start to its end. Whatever comes first starts it, and all the
// others wait for that. A start that fails reaches every caller.
class App {
public:
    App(Bootstrapper& bootstrapper, IAppWindow& window) : _bootstrapper(bootstrapper), _window(window) { }

    // Without files; or with the token of the document that a launcher leads to.
    Task<> onLaunched(QString tile = {});
    Task<> onFileActivated(QStringList paths);
    Task<> onShareTargetActivated(QStringList paths);
    Task<> onActivated(QString argument); // "quillmark:…"; it counts only for the first start
    // Commands that do something without a hand on the program: "CreateMultiPage" with the texts "A4" and "3".
    Task<> processVoiceCommands(QString name, QStringList texts);

    // Done when the workspace is there; a `CanceledError` when the user closes the window before.
    Task<> launched() const { return _launched.task(); }

    // The program may end after this, or go on. False: the user would rather go on than lose what cannot be stored.
    Task<bool> onSuspending();
    Task<> onResuming();
    Task<> onFallingAsleep(); // the computer, which may not wake up again
    void onOrientationChanged(Qt::ScreenOrientation orientation); // somebody turns their tablet

private:
    // The first files open while the window is being made. False: the program was there already.
    Task<bool> ensureAppIsLaunched(StartSwitches switches = {}, QStringList files = {});
    Task<> waitWithUser(Task<> booting);
    Task<> showSplash(std::stop_token booted);
    Task<> playSplash();
    static WorkspaceViewModel::Files filesAt(const QStringList& paths);
    Task<> openFiles(QStringList paths, FileOpenMethod method);
    Task<> createDocument(PaperSize size, quint32 pageCount);
    bool isRunning() const { return launched().isDone() && !launched().isFailed(); }
    WorkspaceViewModel& workspace() { return *_bootstrapper.workspace(); }

    Bootstrapper& _bootstrapper;
    IAppWindow& _window;
    AsyncLock _launchLocker;
    const std::shared_ptr<SplashViewModel> _splash = makeShared<SplashViewModel>();
    const TaskSource<> _launched;
};
