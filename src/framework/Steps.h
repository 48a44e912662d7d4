#pragma once

#include <framework/Logger.h>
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

// Waits for every task, and answers the failures in the order of the list.
inline Task<std::vector<std::exception_ptr>> failuresOf(std::vector<Task<>> tasks)
{
    std::vector<std::exception_ptr> failures;
    for (const auto& task : tasks) {
        try {
            co_await task;
        } catch (...) {
            failures.push_back(std::current_exception());
        }
    }
    co_return failures;
}

// For work without which the program goes on all the same: its failure is logged.
inline Task<> withLoggedFailure(Task<> task)
{
    try {
        co_await task;
    } catch (...) {
        Logger::write(std::current_exception(), true);
    }
}
