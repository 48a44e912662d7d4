#pragma once

#include <framework/Task.h>

#include <chrono>
#include <stop_token>

// Throttles a burst of requests to one execution per time window: at the start of the window, for immediate feedback,
// or at its end, so that one save covers all requests. Use it on the UI thread.
//
//     if (co_await throttle.requestExecute()) save();
class AsyncCapacitor {
public:
    explicit AsyncCapacitor(bool executeFirst, std::chrono::milliseconds delay = std::chrono::milliseconds(125))
        : delay(delay), _executeFirst(executeFirst)
    {
    }

    // Returns true if the caller must execute now, and false if another request covers this one.
    Task<bool> requestExecute();

    // Lets the next request start a new time window. Unlike with `endWindow`, waiting requests continue to wait.
    void reset();

    // Ends the current time window immediately. Requests that wait for its end continue.
    void endWindow();

    // Length of the time windows that start from now on.
    std::chrono::milliseconds delay;

private:
    Task<> windowEnd();

    const bool _executeFirst;
    std::chrono::steady_clock::time_point _windowEnd;
    std::stop_source _window;
    bool _isNextRequested = false;
};
