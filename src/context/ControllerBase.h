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
    bool hasFailed() const { return _hasFailed; } // to initialise: it may lack some of its data
    Task<> suspend(); // nothing to do before the controller is initialised
    Task<> reset() { return onReset(); }

protected:
    IAppContext& context() const { return _context; }
    IServiceFactory& serviceFactory() const { return _serviceFactory; }

    // For operations that need the loaded data.
    void throwIfNotInitialized() const;

    virtual Task<> onInitialize() { return completedTask(); }
    virtual Task<> onSuspend() { return completedTask(); }
    virtual Task<> onReset() { return completedTask(); }

private:
    IAppContext& _context;
    IServiceFactory& _serviceFactory;
    bool _isInitialized = false;
    bool _hasFailed = false;
    std::optional<Task<>> _initialization;
};
