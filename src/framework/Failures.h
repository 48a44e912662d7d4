#pragma once

#include <exception>
#include <functional>
#include <QString>
#include <source_location>

// Handles failures that no caller can handle: those of tasks that are not awaited, of commands called by QML, and of
// posted functions. Calls the handler that was set with `setFailureHandler`. Without a handler, writes to the log, or
// to stderr if there is no log. Ignores cancellations.
void reportFailure(
    const std::exception_ptr& failure, std::source_location caller = std::source_location::current()) noexcept;

// Calls a function, and reports its failure instead of throwing it. For callers that cannot handle exceptions, such as
// QML.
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

// Returns the message for the log.
QString failureText(const std::exception_ptr& failure);
// Returns the message for the user. If it was not written for users, returns a general text instead, so the caller must
// also log the failure.
QString textForUser(const std::exception_ptr& failure);
bool isCancellation(const std::exception_ptr& failure);
