#pragma once

#include <coroutine>
#include <functional>

// The program runs code on the UI thread, which owns the state of the program, and on a thread pool, which does long
// work. These functions move work from one to the other.

void postToUi(std::function<void()> work);
void runOnPool(std::function<void()> work);
bool isOnUiThread();

bool isAnythingPostedToUi();
bool isPoolBusy();

// Waits until the pool has finished all work. Work that is added later, for example after a delay, never runs.
void closePool();

enum class ThreadKind { Ui, Pool };
inline ThreadKind currentThreadKind()
{
    return isOnUiThread() ? ThreadKind::Ui : ThreadKind::Pool;
}

// Queues the coroutine on the UI thread or on the pool. Does not run it directly.
void resumeOn(ThreadKind threadKind, std::coroutine_handle<> coroutine);

// Continues the coroutine on the pool: `co_await toPool();`.
inline auto toPool()
{
    struct Awaiter : std::suspend_always {
        void await_suspend(std::coroutine_handle<> coroutine) const { resumeOn(ThreadKind::Pool, coroutine); }
    };
    return Awaiter{};
}

// Continues the coroutine on the UI thread: `co_await toUi();`. Continues immediately if it already runs there.
inline auto toUi()
{
    struct Awaiter : std::suspend_always {
        bool await_ready() const { return isOnUiThread(); }
        void await_suspend(std::coroutine_handle<> coroutine) const { resumeOn(ThreadKind::Ui, coroutine); }
    };
    return Awaiter{};
}
