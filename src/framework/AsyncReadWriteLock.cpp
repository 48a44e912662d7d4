#include <framework/AsyncReadWriteLock.h>

#include <deque>

// Coroutines that wait for the lock. Their TaskSources are completed while `_mutex` is locked. This is safe, because
// completing a TaskSource only queues its coroutine, and does not run it.
class AsyncReadWriteLock::Queue {
public:
    void queueReader(const TaskSource<>& waiter)
    {
        const std::lock_guard guard(_mutex);
        _readers.push_back(waiter);
        if (!_isWriting && _writers.empty())
            admitReaders();
    }

    void queueWriter(const TaskSource<>& waiter)
    {
        const std::lock_guard guard(_mutex);
        _writers.push_back(waiter);
        if (!_isWriting && _reading == 0)
            admitWriter();
    }

    void releaseReader()
    {
        const std::lock_guard guard(_mutex);
        if (--_reading == 0 && !_writers.empty())
            admitWriter();
    }

    void releaseWriter()
    {
        const std::lock_guard guard(_mutex);
        _isWriting = false;
        _writers.empty() ? admitReaders() : admitWriter();
    }

private:
    void admitReaders()
    {
        _reading += _readers.size();
        for (const auto& reader : std::exchange(_readers, {}))
            reader.complete();
    }

    void admitWriter()
    {
        _isWriting = true;
        _writers.front().complete();
        _writers.pop_front();
    }

    std::mutex _mutex;
    std::deque<TaskSource<>> _writers;
    std::vector<TaskSource<>> _readers;
    size_t _reading = 0;
    bool _isWriting = false;
};

AsyncReadWriteLock::AsyncReadWriteLock() : _queue(std::make_shared<Queue>()) { }

Task<ScopedRelease> AsyncReadWriteLock::lockRead()
{
    const auto queue = _queue;
    const TaskSource<> waiter;
    queue->queueReader(waiter);
    co_await waiter.task();
    co_return ScopedRelease([queue] { queue->releaseReader(); });
}

Task<ScopedRelease> AsyncReadWriteLock::lockWrite()
{
    const auto queue = _queue;
    const TaskSource<> waiter;
    queue->queueWriter(waiter);
    co_await waiter.task();
    co_return ScopedRelease([queue] { queue->releaseWriter(); });
}
