#pragma once

#include <framework/Task.h>

#include <chrono>
#include <stop_token>

// co_await delay(250ms, token); waits without blocking a thread. Cancelling the token ends the wait at once with a
// CanceledError.
Task<> delay(std::chrono::milliseconds time, std::stop_token token = {});

// Whether the task is done within this time: for what may never end, such as a look at a disk on the network. It goes
// on in any case, and whoever awaits it gets its result or failure.
template <class T> Task<bool> isDoneWithin(std::chrono::milliseconds time, Task<T> task)
{
    const auto stopAfter = [](Task<T> task, std::stop_source waiting) -> Task<> {
        try {
            (void)co_await task;
        } catch (...) { // not for us
        }
        waiting.request_stop();
    };
    const std::stop_source waiting;
    stopAfter(task, waiting).forget();
    try {
        co_await delay(time, waiting.get_token());
    } catch (const CanceledError&) { // it is done
    }
    co_return task.isDone();
}
