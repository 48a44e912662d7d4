#pragma once

#include <context/IAppContext.h>
#include <context/IServiceFactory.h>

#include <optional>

// One area of the program's state. The context makes its controllers, starts them, and tells them to suspend and to
// reset.
class ControllerBase {
public:
    ControllerBase(IAppContext& context, IServiceFactory& serviceFactory)
        : _context(context), _serviceFactory(serviceFactory)
    {
    }
    ControllerBase(const ControllerBase&) = delete;
    ControllerBase& operator=(const ControllerBase&) = delete;
    virtual ~ControllerBase() = default;

    // Runs once, however often it is called. A failure is logged: the controller counts as initialised all the same.
    Task<> initialize();
    // What went wrong then: the controller may lack some of its data.
    const std::vector<std::exception_ptr>& failures() const { return _failures; }
    Task<> suspend(); // nothing to do before the controller is initialised
    Task<> reset() { return onReset(); }

protected:
    IAppContext& context() const { return _context; }
    IServiceFactory& serviceFactory() const { return _serviceFactory; }

    // For operations that need the loaded data.
    void throwIfNotInitialized() const;

    // Part of the start: when it fails, the rest goes on.
    Task<> withNotedFailure(Task<> task);

    virtual Task<> onInitialize() { return completedTask(); }
    virtual Task<> onSuspend() { return completedTask(); }
    virtual Task<> onReset() { return completedTask(); }

private:
    Task<> start();
    void noteFailure(std::exception_ptr failure);

    IAppContext& _context;
    IServiceFactory& _serviceFactory;
    bool _isInitialized = false;
    std::vector<std::exception_ptr> _failures;
    std::optional<Task<>> _initialization;
};
