#pragma once

#include <framework/Logger.h>
#include <framework/Task.h>

#include <functional>

// Runs the steps one after the other, even if one fails, and then rethrows the first failure. For work that must be
// completed, such as releasing resources.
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

// Waits for a task, and logs its failure instead of throwing it. For work that the program can do without.
inline Task<> withLoggedFailure(Task<> task)
{
    try {
        co_await task;
    } catch (...) {
        Logger::write(std::current_exception(), true);
    }
}
