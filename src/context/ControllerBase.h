#pragma once

#include <context/IAppContext.h>
#include <context/IServiceFactory.h>

#include <optional>

// Base class of the controllers. Each of them manages one part of the application state. `AppContext` creates,
// initializes, suspends and resets them.
class ControllerBase {
public:
    ControllerBase(IAppContext& context, IServiceFactory& serviceFactory)
        : _context(context), _serviceFactory(serviceFactory)
    {
    }
    ControllerBase(const ControllerBase&) = delete;
    ControllerBase& operator=(const ControllerBase&) = delete;
    virtual ~ControllerBase() = default;

    // Calls `onInitialize` once; later calls return the same task. Does not throw: a failure is logged and added to
    // `failures`, and the controller still counts as initialized.
    Task<> initialize();
    // Failures of the initialization. If there are any, the controller may lack some of its data.
    const std::vector<std::exception_ptr>& failures() const { return _failures; }
    Task<> suspend(); // does nothing before the controller is initialized
    Task<> reset() { return onReset(); }

protected:
    IAppContext& context() const { return _context; }
    IServiceFactory& serviceFactory() const { return _serviceFactory; }

    // Call this first in functions that need the data loaded by `onInitialize`.
    void throwIfNotInitialized() const;

    // Waits for one step of the initialization. Adds its failure to `failures` instead of throwing, so that the next
    // steps still run.
    Task<> collectFailure(Task<> task);

    virtual Task<> onInitialize() { return completedTask(); }
    virtual Task<> onSuspend() { return completedTask(); }
    virtual Task<> onReset() { return completedTask(); }

private:
    Task<> start();
    void addFailure(std::exception_ptr failure);

    IAppContext& _context;
    IServiceFactory& _serviceFactory;
    bool _isInitialized = false;
    std::vector<std::exception_ptr> _failures;
    std::optional<Task<>> _initialization;
};
