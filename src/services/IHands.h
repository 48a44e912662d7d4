#pragma once

#include <framework/Delay.h>

// Tells whether the user is writing or typing anywhere in the program. This default implementation always reports an
// idle user, for use without a window.
class IHands {
public:
    virtual ~IHands() = default;

    // Time since the last stroke or word. Negative during one.
    virtual std::chrono::milliseconds pause() const { return std::chrono::milliseconds::max(); }
    bool areBusy() const { return pause() < std::chrono::milliseconds(500); }

    // Waits until the user pauses. Call it before showing anything that the user has not asked for, because that would
    // receive the next strokes or keystrokes.
    Task<> rest() const
    {
        while (areBusy())
            co_await delay(std::chrono::milliseconds(20));
    }
};
