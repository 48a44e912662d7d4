#pragma once

#include <framework/Task.h>

#include <chrono>
#include <stop_token>

// co_await delay(250ms, token); waits without blocking a thread. Cancelling the token ends the wait at once with a
// CanceledError.
Task<> delay(std::chrono::milliseconds time, std::stop_token token = {});
