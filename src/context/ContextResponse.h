#pragma once

#include <QString>

enum class ContextResponseType {
    Failed = 0,
    Successful = 1,
    Unauthorized = 2,
    NotFound = 3,
    AlreadyExists = 4,
    Canceled = 5
};

// Result of an operation that the user can cancel, or that can fail for a reason that the user can fix. Converts from a
// status, so that a coroutine can use `co_return ContextResponseType::Canceled;`.
struct ContextResponse {
    ContextResponseType status;
    QString message;

    ContextResponse(ContextResponseType status, QString message = {}) : status(status), message(std::move(message)) { }

    bool isSuccessful() const { return status == ContextResponseType::Successful; }
};

// Result with a value. Also converts from the value alone, which means success: `co_return document;`.
template <class T> struct ContextResponseWith : ContextResponse {
    T result{};

    using ContextResponse::ContextResponse;
    ContextResponseWith(ContextResponse response) : ContextResponse(std::move(response)) { }
    ContextResponseWith(T result) : ContextResponse(ContextResponseType::Successful), result(std::move(result)) { }
    ContextResponseWith(ContextResponseType status, T result) : ContextResponse(status), result(std::move(result)) { }
};
