#include <framework/AsyncLock.h>
#include <framework/Guard.h>

#include <deque>

class AsyncSemaphore::Slots {
public:
    explicit Slots(quint32 max) : _max(max), _free(max) { }

    // Completes `turn` now, or when a slot is released. This is safe under the mutex, because completing a TaskSource
    // only queues its waiter, and does not run it.
    void queue(const TaskSource<>& turn)
    {
        const std::lock_guard guard(_mutex);
        if (turn.task().isDone())
            return;
        if (_free == 0)
            _line.push_back(turn);
        else if (turn.complete())
            --_free;
    }

    void release()
    {
        const std::lock_guard guard(_mutex);
        while (!_line.empty()) {
            const auto next = std::move(_line.front());
            _line.pop_front();
            if (next.complete())
                return;
        }
        ++_free;
    }

    quint32 referenceCount() const
    {
        const std::lock_guard guard(_mutex);
        return _max - _free + static_cast<quint32>(_line.size());
    }

private:
    mutable std::mutex _mutex;
    const quint32 _max;
    quint32 _free;
    std::deque<TaskSource<>> _line;
};

AsyncSemaphore::AsyncSemaphore(quint32 max)
{
    Guard::isPositive(max, "max");
    _slots = std::make_shared<Slots>(max);
}

Task<Hold> AsyncSemaphore::wait(std::stop_token token)
{
    const auto slots = _slots;
    const TaskSource<> turn;
    {
        const std::stop_callback onCancel(token, [&turn] { turn.cancel(); });
        slots->queue(turn);
        co_await turn.task();
    }
    co_return Hold([slots] { slots->release(); });
}

quint32 AsyncSemaphore::referenceCount() const
{
    return _slots->referenceCount();
}
