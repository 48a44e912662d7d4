#pragma once

#include <context/AppContext.h>
#include <platform/RadialService.h>
#include <presentation/workspace/WorkspaceViewModel.h>
#include <reporting/Reporting.h>

// Settings that the start argument "quillmark:…" changes. This is not a registered URL scheme, so links cannot change
// them.
struct StartSwitches {
    std::optional<bool> isFileLoggingEnabled = {};
    std::optional<bool> isForceSaveAs = {};
    std::optional<bool> isRecentFilesDisabled = {};

    static StartSwitches parse(const QString& argument);
};

// Whether a user can answer dialogs. With `None`, the program throws an error instead of showing a dialog.
enum class Interaction { User, None };

// Creates the services for this desktop, the application context and the workspace. Other modules know the services
// only by their interfaces.
class Bootstrapper {
public:
    explicit Bootstrapper(Interaction interaction = Interaction::User,
        std::shared_ptr<IUserActivity> userActivity = std::make_shared<IUserActivity>());
    virtual ~Bootstrapper() = default;

    bool hasUser() const { return _interaction == Interaction::User; }

    // Creates the services, the context and the workspace. Does nothing if there is a workspace already.
    Task<> executeStrappingOfBoot(StartSwitches switches = {});

    AppContext& context() const { return *_context; }
    const std::shared_ptr<WorkspaceViewModel>& workspace() const { return _workspace; } // null before the start
    const Reporting& reporting() const { return _reporting; }

protected:
    virtual Task<AppContextSettings> createServices();

private:
    virtual PresentationServices createPresentationServices(const AppContextSettings& services);
    static std::shared_ptr<RadialService> createRadialService();

    const Interaction _interaction;
    const std::shared_ptr<IUserActivity> _userActivity;
    const QJsonObject _deployment;
    const Reporting _reporting; // declared before the other services, so that it receives all of their log messages
    AsyncLock _locker;
    const TaskSource<> _start; // done when the workspace is active
    std::shared_ptr<AppContext> _context;
    std::shared_ptr<WorkspaceViewModel> _workspace;
};
