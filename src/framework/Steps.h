#pragma once

#include <framework/Task.h>

#include <functional>

// Runs one step after the other, also after one has failed; then rethrows the first failure. For work whose end must be
// reached, such as releasing things.
inline Task<> allInOrder(std::vector<std::function<Task<>()>> steps)
{
    std::exception_ptr firstFailure;
    for (const auto& step : steps) {
        try {
            co_await step();
        } catch (...) {
            if (!firstFailure)
                firstFailure = std::current_exception();
        }
    }
    if (firstFailure)
        std::rethrow_exception(firstFailure);
}
