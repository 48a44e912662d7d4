#include <context/ControllerBase.h>
#include <framework/Guard.h>
#include <framework/Logger.h>

Task<std::vector<std::exception_ptr>> failuresOf(std::vector<Task<>> tasks)
{
    std::vector<std::exception_ptr> failures;
    for (const auto& task : tasks) {
        try {
            co_await task;
        } catch (...) {
            failures.push_back(std::current_exception());
        }
    }
    co_return failures;
}

Task<> ControllerBase::initialize()
{
    const auto run = [](ControllerBase& controller) -> Task<> {
        const auto start = [](ControllerBase& starting) -> Task<> { co_await starting.onInitialize(); };
        co_await controller.withNotedFailure(start(controller));
        controller._isInitialized = true;
    };
    if (!_initialization)
        _initialization = run(*this);
    return *_initialization;
}

Task<> ControllerBase::withNotedFailure(Task<> task)
{
    try {
        co_await task;
    } catch (...) {
        _failures.push_back(std::current_exception());
        Logger::write(_failures.back(), true);
    }
}

Task<> ControllerBase::suspend()
{
    return _isInitialized ? onSuspend() : completedTask();
}

void ControllerBase::throwIfNotInitialized() const
{
    Guard::isValid(_isInitialized, QStringLiteral("Context must be initialized before using this function."));
}
