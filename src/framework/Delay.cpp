#include <framework/Delay.h>

#include <condition_variable>
#include <map>
#include <thread>

namespace {

using Clock = std::chrono::steady_clock;

// Completes delays on a separate thread, so that a busy UI thread does not postpone the delays of coroutines on the
// pool, or the other way around.
class Timers {
public:
    void add(Clock::time_point due, const TaskSource<>& wait)
    {
        const std::lock_guard guard(_mutex);
        const auto added = _waits.emplace(due, wait);
        if (added == _waits.begin())
            _firstChanged.notify_one();
    }

    void run()
    {
        std::unique_lock guard(_mutex);
        while (true) {
            if (_waits.empty())
                _firstChanged.wait(guard);
            else if (const auto due = _waits.begin()->first; due > Clock::now())
                _firstChanged.wait_until(guard, due);
            else
                _waits.extract(_waits.begin()).mapped().complete();
        }
    }

private:
    std::mutex _mutex;
    std::condition_variable _firstChanged;
    std::multimap<Clock::time_point, TaskSource<>> _waits;
};

// Never destroyed, because delays may still be pending when the program ends.
Timers& timers()
{
    static auto* timers = [] {
        auto* started = new Timers;
        std::thread(&Timers::run, started).detach();
        return started;
    }();
    return *timers;
}

} // namespace

Task<> delay(std::chrono::milliseconds time, std::stop_token token)
{
    const TaskSource<> wait;
    const std::stop_callback onCancel(token, [&wait] { wait.cancel(); });
    if (time.count() <= 0)
        wait.complete();
    else
        timers().add(Clock::now() + time, wait);
    co_await wait.task();
}
