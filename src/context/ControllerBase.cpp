#include <context/ControllerBase.h>
#include <framework/Guard.h>
#include <framework/Logger.h>

Task<> ControllerBase::initialize()
{
    if (!_initialization)
        _initialization = start();
    return *_initialization;
}

Task<> ControllerBase::start()
{
    try {
        co_await onInitialize();
    } catch (...) {
        addFailure(std::current_exception());
    }
    _isInitialized = true;
}

Task<> ControllerBase::collectFailure(Task<> task)
{
    try {
        co_await task;
    } catch (...) {
        addFailure(std::current_exception());
    }
}

void ControllerBase::addFailure(std::exception_ptr failure)
{
    Logger::write(failure, true);
    _failures.push_back(std::move(failure));
}

Task<> ControllerBase::suspend()
{
    return _isInitialized ? onSuspend() : completedTask();
}

void ControllerBase::throwIfNotInitialized() const
{
    Guard::isValid(_isInitialized, QStringLiteral("Context must be initialized before using this function."));
}
