#include <framework/AsyncOperation.h>

AsyncOperation::AsyncOperation(Function function, bool useBackgroundThread)
    : _function(std::move(function)), _useBackgroundThread(useBackgroundThread)
{
}

Task<> AsyncOperation::begin()
{
    if (_runs->current)
        return _runs->current->outcome.task();
    const auto run = _runs->current = std::make_shared<Run>();
    ++_runs->started;
    execute(_function, _useBackgroundThread, _runs).forget();
    return run->outcome.task();
}

Task<> AsyncOperation::execute(Function function, bool useBackgroundThread, std::shared_ptr<Runs> runs)
{
    const auto run = runs->current;
    const auto token = run->stop.get_token();
    std::exception_ptr failure;
    try {
        if (useBackgroundThread)
            co_await toPool();
        throwIfCancellationRequested(token);
        co_await function(token);
    } catch (...) {
        failure = std::current_exception();
        reportFailure(failure);
    }
    co_await toUi();

    const bool isCanceled = failure && isCancellation(failure);
    if (runs->current == run) { // a canceled run may end after the next one has started
        runs->current = nullptr;
        runs->completed += isCanceled ? 0 : 1;
    }
    isCanceled ? run->outcome.cancel() : run->outcome.complete();
}

void AsyncOperation::cancel()
{
    if (const auto run = std::exchange(_runs->current, nullptr)) {
        run->outcome.cancel();
        run->stop.request_stop();
    }
}

void AsyncOperation::reset()
{
    _runs->started = 0;
    _runs->completed = 0;
}
