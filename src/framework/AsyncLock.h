#pragma once

#include <framework/Hold.h>
#include <framework/Task.h>

#include <map>
#include <mutex>
#include <stop_token>

// A fixed number of slots. Whoever finds none free waits in line, first come first served, without blocking a thread.
//
//     auto slot = co_await semaphore.wait(token);      // given back by its destructor, or earlier by slot.release()
class AsyncSemaphore {
public:
    explicit AsyncSemaphore(quint32 max);

    // Cancelling the token ends the wait with a CanceledError: nothing is held then.
    Task<Hold> wait(std::stop_token token = {});

    // Holders and those in line. A cancelled wait counts until its turn would have come.
    quint32 referenceCount() const;

private:
    class Slots;
    std::shared_ptr<Slots> _slots;
};

// Lets one flow of work in at a time: `auto hold = co_await lock.lock(token);`. Not re-entrant: a flow that holds it
// and asks again waits for itself.
class AsyncLock {
public:
    Task<Hold> lock(std::stop_token token = {}) { return _semaphore.wait(std::move(token)); }

    // 0 when free, 1 when held, and one more for everybody in line.
    quint32 referenceCount() const { return _semaphore.referenceCount(); }

private:
    AsyncSemaphore _semaphore{1};
};

// One AsyncLock for each key: a file, a page, a document. A key's lock stays for as long as this object.
template <class Key> class KeyedAsyncLock {
public:
    Task<Hold> lock(const Key& key, std::stop_token token = {})
    {
        const std::lock_guard guard(_mutex);
        return _locks[key].lock(std::move(token));
    }

private:
    std::mutex _mutex;
    std::map<Key, AsyncLock> _locks;
};
