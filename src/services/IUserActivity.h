#pragma once

#include <framework/Delay.h>

// Reports whether the user is writing or typing anywhere in the program. This default implementation always reports an
// idle user, for use without a window.
class IUserActivity {
public:
    virtual ~IUserActivity() = default;

    // Time since the user finished the last stroke or word. Negative while the user is writing one.
    virtual std::chrono::milliseconds idleTime() const { return std::chrono::milliseconds::max(); }
    bool isWriting() const { return idleTime() < std::chrono::milliseconds(500); }

    // Waits until the user pauses. Call it before showing a dialog that the user has not requested. Otherwise, the
    // dialog would receive the next strokes or keystrokes.
    Task<> untilIdle() const
    {
        while (isWriting())
            co_await delay(std::chrono::milliseconds(20));
    }
};
