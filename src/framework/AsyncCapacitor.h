#pragma once

#include <framework/Task.h>

#include <chrono>
#include <stop_token>

// Turns a burst of requests into one execution for each window of time: at its start, for what should show at once, or
// at its end, for what should be saved when things are quiet. Lives on the UI thread.
//
//     if (co_await throttle.requestExecute()) save();
class AsyncCapacitor {
public:
    explicit AsyncCapacitor(bool executeFirst, std::chrono::milliseconds delay = std::chrono::milliseconds(125))
        : delay(delay), _executeFirst(executeFirst)
    {
    }

    // True when the caller is to execute now; false when another request covers this one.
    Task<bool> requestExecute();

    // Forgets the open window: the next request is treated as the first.
    void reset();

    // Ends the open window now: who waits for its end goes on.
    void endWindow();

    // The length of the windows that open from now on.
    std::chrono::milliseconds delay;

private:
    Task<> windowEnd();

    const bool _executeFirst;
    std::chrono::steady_clock::time_point _windowEnd;
    std::stop_source _window;
    bool _isNextRequested = false;
};
