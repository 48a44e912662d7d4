#pragma once

#include <coroutine>
#include <functional>

// The program's two places to run: the UI thread, which owns the state, and the pool, which does the work.
// Everything that goes from one to the other passes through postToUi and runOnPool.

void postToUi(std::function<void()> work);
void runOnPool(std::function<void()> work);
bool isOnUiThread();

// Whether work waits for the UI thread; whether the pool has any, waiting or running.
bool isAnythingPostedToUi();
bool isPoolBusy();

// Waits for all that the pool has to do. What comes later, as at the end of a delay, never runs.
void closePool();

enum class Side { Ui, Pool };
inline Side currentSide()
{
    return isOnUiThread() ? Side::Ui : Side::Pool;
}

// Queues the coroutine on its side; it never runs inside this call.
void resumeOn(Side side, std::coroutine_handle<> coroutine);

// co_await toPool(); … the rest of the coroutine runs on the pool.
inline auto toPool()
{
    struct Awaiter : std::suspend_always {
        void await_suspend(std::coroutine_handle<> coroutine) const { resumeOn(Side::Pool, coroutine); }
    };
    return Awaiter{};
}

// co_await toUi(); … the rest runs on the UI thread: at once when it is there already.
inline auto toUi()
{
    struct Awaiter : std::suspend_always {
        bool await_ready() const { return isOnUiThread(); }
        void await_suspend(std::coroutine_handle<> coroutine) const { resumeOn(Side::Ui, coroutine); }
    };
    return Awaiter{};
}
