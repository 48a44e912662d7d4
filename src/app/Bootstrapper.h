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

// Whether a user can answer dialogs. With `None`, dialogs and messages are thrown as errors.
enum class Interaction { User, None };

// Creates the services for this desktop, the application context and the workspace. No other class creates concrete
// services.
class Bootstrapper {
public:
    explicit Bootstrapper(Interaction interaction = Interaction::User,
        std::shared_ptr<IUserActivity> userActivity = std::make_shared<IUserActivity>());
    virtual ~Bootstrapper() = default;

    bool hasUser() const { return _interaction == Interaction::User; }

    // Does nothing after it has succeeded. After a failure, there is no workspace.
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
    const Reporting _reporting; // receives the whole log, from the first message to the last
    AsyncLock _locker;
    const TaskSource<> _start; // done when the workspace is active
    std::shared_ptr<AppContext> _context;
    std::shared_ptr<WorkspaceViewModel> _workspace;
};
