#include <framework/AsyncLock.h>
#include <framework/Guard.h>

#include <deque>

class AsyncSemaphore::Slots {
public:
    explicit Slots(quint32 max) : _max(max), _free(max) { }

    // Completes `waiter` as soon as a slot is free. This is safe under the mutex, because completing a TaskSource only
    // queues the coroutine that awaits it, and does not run it.
    void queue(const TaskSource<>& waiter)
    {
        const std::lock_guard guard(_mutex);
        if (waiter.task().isDone())
            return;
        if (_free == 0)
            _waiters.push_back(waiter);
        else if (waiter.complete())
            --_free;
    }

    void release()
    {
        const std::lock_guard guard(_mutex);
        while (!_waiters.empty()) {
            const auto next = std::move(_waiters.front());
            _waiters.pop_front();
            if (next.complete())
                return;
        }
        ++_free;
    }

    quint32 referenceCount() const
    {
        const std::lock_guard guard(_mutex);
        return _max - _free + static_cast<quint32>(_waiters.size());
    }

private:
    mutable std::mutex _mutex;
    const quint32 _max;
    quint32 _free;
    std::deque<TaskSource<>> _waiters;
};

AsyncSemaphore::AsyncSemaphore(quint32 max)
{
    Guard::isPositive(max, "max");
    _slots = std::make_shared<Slots>(max);
}

Task<ScopedRelease> AsyncSemaphore::wait(std::stop_token token)
{
    const auto slots = _slots;
    const TaskSource<> waiter;
    {
        const std::stop_callback onCancel(token, [&waiter] { waiter.cancel(); });
        slots->queue(waiter);
        co_await waiter.task();
    }
    co_return ScopedRelease([slots] { slots->release(); });
}

quint32 AsyncSemaphore::referenceCount() const
{
    return _slots->referenceCount();
}
