#pragma once

#include <framework/ScopedRelease.h>
#include <framework/Task.h>

// Read-write lock for coroutines: `auto hold = co_await lock.lockRead();`. Writers have priority: while one waits, new
// readers wait, too. Not recursive.
class AsyncReadWriteLock {
public:
    AsyncReadWriteLock();

    Task<ScopedRelease> lockRead();
    Task<ScopedRelease> lockWrite();

private:
    class Queue;
    std::shared_ptr<Queue> _queue;
};
