#include <framework/AsyncReadWriteLock.h>

#include <deque>

// Completes turns under the mutex. This is safe, because completing a TaskSource only queues its waiter, and does not
// run it.
class AsyncReadWriteLock::Queue {
public:
    void queueReader(const TaskSource<>& turn)
    {
        const std::lock_guard guard(_mutex);
        _readers.push_back(turn);
        if (!_isWriting && _writers.empty())
            admitReaders();
    }

    void queueWriter(const TaskSource<>& turn)
    {
        const std::lock_guard guard(_mutex);
        _writers.push_back(turn);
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

Task<Hold> AsyncReadWriteLock::lockRead()
{
    const auto queue = _queue;
    const TaskSource<> turn;
    queue->queueReader(turn);
    co_await turn.task();
    co_return Hold([queue] { queue->releaseReader(); });
}

Task<Hold> AsyncReadWriteLock::lockWrite()
{
    const auto queue = _queue;
    const TaskSource<> turn;
    queue->queueWriter(turn);
    co_await turn.task();
    co_return Hold([queue] { queue->releaseWriter(); });
}
