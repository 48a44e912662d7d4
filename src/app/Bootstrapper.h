#pragma once

#include <context/AppContext.h>
#include <platform/RadialService.h>
#include <presentation/workspace/WorkspaceViewModel.h>
#include <reporting/Reporting.h>

// What a start argument "quillmark:…" changes. It is no address that others could open.
struct StartSwitches {
    std::optional<bool> isFileLoggingEnabled = {};
    std::optional<bool> isForceSaveAs = {};
    std::optional<bool> isRecentFilesDisabled = {};

    static StartSwitches parse(const QString& argument);
};

// Who answers the program's questions. Where nobody does, each of them is a failure, and so is each notice.
enum class Answers { ByUser, None };

// Builds the program: the services of this desktop, the state on top of them, and the workspace. The only place where
// concrete services are made.
class Bootstrapper {
public:
    explicit Bootstrapper(
        Answers answers = Answers::ByUser, std::shared_ptr<IHands> hands = std::make_shared<IHands>());
    virtual ~Bootstrapper() = default;

    bool hasUser() const { return _answers == Answers::ByUser; }

    // Does nothing when it has been done. A failure leaves nothing behind that could be used.
    Task<> executeStrappingOfBoot(StartSwitches switches = {});

    AppContext& context() const { return *_context; }
    const std::shared_ptr<WorkspaceViewModel>& workspace() const { return _workspace; } // null before
    const Reporting& reporting() const { return _reporting; }

protected:
    virtual Task<AppContextSettings> createServices();

private:
    virtual PresentationServices createPresentationServices(const AppContextSettings& services);
    static std::shared_ptr<RadialService> createRadialService();

    const Answers _answers;
    const std::shared_ptr<IHands> _hands;
    const QJsonObject _deployment;
    const Reporting _reporting; // listens to the log from the first line to the last
    AsyncLock _locker;
    const TaskSource<> _start; // done when the workspace is active
    std::shared_ptr<AppContext> _context;
    std::shared_ptr<WorkspaceViewModel> _workspace;
};
