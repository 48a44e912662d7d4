#pragma once

#include <framework/Delay.h>

// Whether somebody writes or types, anywhere in the program. This one says that nobody does: for where there is no
// window.
class IHands {
public:
    virtual ~IHands() = default;

    // Since the last stroke or word. During one it is below zero.
    virtual std::chrono::milliseconds pause() const { return std::chrono::milliseconds::max(); }
    bool areBusy() const { return pause() < std::chrono::milliseconds(500); }

    // What comes by itself would take the next strokes or letters: it waits here first.
    Task<> rest() const
    {
        while (areBusy())
            co_await delay(std::chrono::milliseconds(20));
    }
};
