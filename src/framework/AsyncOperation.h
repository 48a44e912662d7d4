#pragma once

#include <framework/Task.h>

#include <functional>
#include <stop_token>

// Work that can be cancelled and started again, such as filling a list: starting it while it runs joins that run. Lives
// on the UI thread; destroying it cancels the run.
class AsyncOperation {
public:
    using Function = std::function<Task<>(std::stop_token)>;

    explicit AsyncOperation(Function function, bool useBackgroundThread = false);
    AsyncOperation(const AsyncOperation&) = delete;
    AsyncOperation& operator=(const AsyncOperation&) = delete;
    ~AsyncOperation() { cancel(); }

    // Done when the run is, also when it failed: its failure is reported, not passed on.
    Task<> begin();

    // Whoever awaits the run goes on at once with a CanceledError. The work itself stops when it looks at its token.
    void cancel();

    // How many runs were started, and how many ended without being cancelled, since the last reset.
    quint32 executionCount() const { return _runs->started; }
    quint32 completedCount() const { return _runs->completed; }
    void reset();

private:
    struct Run {
        std::stop_source stop;
        TaskSource<> outcome;
    };
    // Shared with the work, which may go on for a while after this object is gone.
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
