#pragma once

#include <framework/Task.h>

#include <functional>
#include <stop_token>

// Cancelable operation that can be started again, such as filling a list. Starting it while it runs joins the current
// run. Use it on the UI thread. Destroying this object cancels the run.
class AsyncOperation {
public:
    using Function = std::function<Task<>(std::stop_token)>;

    explicit AsyncOperation(Function function, bool useBackgroundThread = false);
    AsyncOperation(const AsyncOperation&) = delete;
    AsyncOperation& operator=(const AsyncOperation&) = delete;
    ~AsyncOperation() { cancel(); }

    // Starts a run, or joins the current one, and waits for its end. Throws CanceledError if the run is canceled. Other
    // failures are reported, not thrown.
    Task<> begin();

    // Ends the wait of all `begin` calls with a CanceledError. The function itself runs until it checks its token.
    void cancel();

    // Number of runs since the last `reset`. Canceled runs count as executions, but not as completed.
    quint32 executionCount() const { return _runs->started; }
    quint32 completedCount() const { return _runs->completed; }
    void reset();

private:
    struct Run {
        std::stop_source stop;
        TaskSource<> outcome;
    };
    // Shared with the running function, which may outlive this object.
    struct Runs {
        std::shared_ptr<Run> current;
        quint32 started = 0;
        quint32 completed = 0;
    };
    static Task<> execute(Function function, bool useBackgroundThread, std::shared_ptr<Runs> runs);

    const Function _function;
    const bool _useBackgroundThread;
    const std::shared_ptr<Runs> _runs = std::make_shared<Runs>();
};
