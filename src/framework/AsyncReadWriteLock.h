#pragma once

#include <framework/Hold.h>
#include <framework/Task.h>

// Read-write lock for coroutines: `auto hold = co_await lock.lockRead();`. Writers have priority: while one waits, new
// readers wait, too. Not recursive.
class AsyncReadWriteLock {
public:
    AsyncReadWriteLock();

    Task<Hold> lockRead();
    Task<Hold> lockWrite();

private:
    class Queue;
    std::shared_ptr<Queue> _queue;
};
