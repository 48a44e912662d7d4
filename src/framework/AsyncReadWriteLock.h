#pragma once

#include <framework/Hold.h>
#include <framework/Task.h>

// Lets in any number of readers or one writer: `auto hold = co_await lock.lockRead();`. Writers come first: while one
// waits, new readers wait too. Not re-entrant.
class AsyncReadWriteLock {
public:
    AsyncReadWriteLock();

    Task<Hold> lockRead();
    Task<Hold> lockWrite();

private:
    class Queue;
    std::shared_ptr<Queue> _queue;
};
