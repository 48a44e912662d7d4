#pragma once

#include <framework/ScopedRelease.h>
#include <framework/Task.h>

#include <map>
#include <mutex>
#include <stop_token>

// Semaphore for coroutines, with a fixed number of slots. Waiting calls are served in FIFO order, and do not block a
// thread.
//
//     auto slot = co_await semaphore.wait(token); // released by its destructor, or earlier by slot.release()
class AsyncSemaphore {
public:
    explicit AsyncSemaphore(quint32 max);

    // Throws CanceledError if the token is canceled during the wait. No slot is taken then.
    Task<ScopedRelease> wait(std::stop_token token = {});

    // Number of taken slots plus waiting calls, including canceled ones that are still in the queue.
    quint32 referenceCount() const;

private:
    class Slots;
    std::shared_ptr<Slots> _slots;
};

// Mutex for coroutines: `auto hold = co_await lock.lock(token);`. Not recursive: a coroutine that locks it twice waits
// forever.
class AsyncLock {
public:
    Task<ScopedRelease> lock(std::stop_token token = {}) { return _semaphore.wait(std::move(token)); }

    // Returns 0 if unlocked, 1 if locked, and one more for each waiting call.
    quint32 referenceCount() const { return _semaphore.referenceCount(); }

private:
    AsyncSemaphore _semaphore{1};
};

// One AsyncLock per key, such as a file, a page or a document. The locks are kept until this object is destroyed.
template <class Key> class KeyedAsyncLock {
public:
    Task<ScopedRelease> lock(const Key& key, std::stop_token token = {})
    {
        const std::lock_guard guard(_mutex);
        return _locks[key].lock(std::move(token));
    }

private:
    std::mutex _mutex;
    std::map<Key, AsyncLock> _locks;
};
