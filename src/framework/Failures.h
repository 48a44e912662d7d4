#pragma once

#include <exception>
#include <functional>
#include <QString>
#include <source_location>

// The last stop of failures that no caller is left to handle: of forgotten tasks, of commands that markup started, of
// posted work. They go to the handler that the program installed, else to the log, and to the standard error output
// while nobody keeps a log.
// Cancellations are no failures and end here silently.
void reportFailure(
    const std::exception_ptr& failure, std::source_location caller = std::source_location::current()) noexcept;

// Runs something whose failure no caller could handle, as a call from markup: it is reported.
template <class F> void runGuarded(F work, std::source_location caller = std::source_location::current()) noexcept
{
    try {
        work();
    } catch (...) {
        reportFailure(std::current_exception(), caller);
    }
}

using FailureHandler = std::function<void(const std::exception_ptr&, const std::source_location&)>;
void setFailureHandler(FailureHandler handler);

QString failureText(const std::exception_ptr& failure); // for the log
// For the screen: only what was written for the user. Whoever shows it logs the failure, too.
QString textForUser(const std::exception_ptr& failure);
bool isCancellation(const std::exception_ptr& failure);
