#include <context/ControllerBase.h>
#include <framework/Guard.h>
#include <framework/Logger.h>

Task<> ControllerBase::initialize()
{
    const auto run = [](ControllerBase& controller) -> Task<> {
        try {
            co_await controller.onInitialize();
        } catch (...) {
            controller._hasFailed = true;
            Logger::write(std::current_exception(), true);
        }
        controller._isInitialized = true;
    };
    if (!_initialization)
        _initialization = run(*this);
    return *_initialization;
}

Task<> ControllerBase::suspend()
{
    return _isInitialized ? onSuspend() : completedTask();
}

void ControllerBase::throwIfNotInitialized() const
{
    Guard::isValid(_isInitialized, QStringLiteral("Context must be initialized before using this function."));
}
