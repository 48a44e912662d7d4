#pragma once

#include <framework/Task.h>

#include <chrono>
#include <stop_token>

// Waits without blocking the thread: `co_await delay(250ms, token);`. Throws CanceledError as soon as the token is
// canceled.
Task<> delay(std::chrono::milliseconds time, std::stop_token token = {});

// Waits for the task, but no longer than `time`, and returns whether it has finished. For tasks that may never finish,
// such as accessing an unresponsive network mount. The task continues after a timeout, and can still be awaited for its
// result.
template <class T> Task<bool> isDoneWithin(std::chrono::milliseconds time, Task<T> task)
{
    const auto stopAfter = [](Task<T> task, std::stop_source waiting) -> Task<> {
        try {
            (void)co_await task;
        } catch (...) { // ignored here; code that awaits `task` itself gets the failure
        }
        waiting.request_stop();
    };
    const std::stop_source waiting;
    stopAfter(task, waiting).forget();
    try {
        co_await delay(time, waiting.get_token());
    } catch (const CanceledError&) { // `stopAfter` has canceled the delay, because the task has finished
    }
    co_return task.isDone();
}
