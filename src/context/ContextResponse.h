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

// How an operation ended that the user may abandon, or that fails for a reason the user can act on. A coroutine answers
// with the bare status: co_return ContextResponseType::Canceled;
struct ContextResponse {
    ContextResponseType status;
    QString message;

    ContextResponse(ContextResponseType status, QString message = {}) : status(status), message(std::move(message)) { }

    bool isSuccessful() const { return status == ContextResponseType::Successful; }
};

// The same with what was asked for: co_return document; is a success.
template <class T> struct ContextResponseWith : ContextResponse {
    T result{};

    using ContextResponse::ContextResponse;
    ContextResponseWith(ContextResponse response) : ContextResponse(std::move(response)) { }
    ContextResponseWith(T result) : ContextResponse(ContextResponseType::Successful), result(std::move(result)) { }
    ContextResponseWith(ContextResponseType status, T result) : ContextResponse(status), result(std::move(result)) { }
};
