#pragma once

#include <framework/Delay.h>

// Retries an operation that may fail temporarily, such as opening a file that another program has locked. After a
// TError, waits for `pause` and tries again, up to `retries` times. If all attempts fail, rethrows the last error if
// `throwOnFail` is true, and otherwise returns a default value (false for operations without a result).
//
//     co_return co_await attempt<AccessDeniedError>(open, 10, 250ms, true);
template <class TError, class F, class TResult = typename std::invoke_result_t<F&>::Result>
Task<std::conditional_t<std::is_void_v<TResult>, bool, TResult>> attempt(F work, quint32 retries = 10,
    std::chrono::milliseconds pause = std::chrono::milliseconds(10), bool throwOnFail = false)
{
    for (quint32 failures = 0;;) {
        try {
            if constexpr (std::is_void_v<TResult>) {
                co_await work();
                co_return true;
            } else {
                co_return co_await work();
            }
        } catch (const TError&) {
            if (++failures > retries) {
                if (throwOnFail)
                    throw;
                co_return {};
            }
        }
        co_await delay(pause);
    }
}
