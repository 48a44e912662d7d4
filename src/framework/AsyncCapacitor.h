#pragma once

#include <framework/Task.h>

#include <chrono>
#include <stop_token>

// Throttles requests, such as for saving, to one execution per time window. If `executeFirst` is true, the first
// request executes immediately, and one more execution at the end of the window covers all later requests. Otherwise, a
// single execution at the end of the window covers all of them. Use it on the UI thread.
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

    // Makes the next request start a new time window, even if the current one has not ended. Requests that are already
    // waiting are not affected.
    void reset();

    // Ends the current time window immediately. Requests that wait for its end continue.
    void endWindow();

    // Length of a time window. A change applies to the next one.
    std::chrono::milliseconds delay;

private:
    Task<> windowEnd();

    const bool _executeFirst;
    std::chrono::steady_clock::time_point _windowEnd;
    std::stop_source _window;
    bool _isNextRequested = false;
};
