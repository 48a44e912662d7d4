#pragma once

#include <atomic>
#include <functional>
#include <memory>
#include <mutex>
#include <utility>
#include <vector>

// Subscription to an event. The handler is called until this object is destroyed or reset.
class [[nodiscard]] Subscription {
public:
    Subscription() = default;
    explicit Subscription(std::function<void()> end) : _end(std::move(end)) { }
    Subscription(Subscription&& other) noexcept : _end(std::exchange(other._end, nullptr)) { }
    Subscription& operator=(Subscription&& other) noexcept
    {
        if (this != &other) {
            reset();
            _end = std::exchange(other._end, nullptr);
        }
        return *this;
    }
    ~Subscription() { reset(); }

    void reset()
    {
        if (auto end = std::exchange(_end, nullptr))
            end();
    }

private:
    std::function<void()> _end;
};

// Event with any number of handlers. They are called in the order of subscription, on the thread that raises the event.
// If a handler throws, the remaining ones are skipped, and the exception reaches the code that raised the event.
//
// A handler that is added while the event is being raised is first called for the next one. A handler is not called
// after its subscription has ended, even if the event is still being raised. But if another thread raises the event,
// the handler may still be running when the subscription ends. Such handlers must keep references to the objects that
// they use.
template <class... A> class Event {
public:
    using Handler = std::function<void(A...)>;

    Event() = default;
    Event(const Event&) = delete;
    Event& operator=(const Event&) = delete;

    // Const, so that code with read-only access to the owner of the event can subscribe, too.
    Subscription subscribe(Handler handler) const
    {
        auto entry = std::make_shared<Entry>(std::move(handler));
        list()->change([&](Entries& entries) { entries.push_back(entry); });
        return Subscription([entry, list = std::weak_ptr<List>(list())] {
            entry->isLive = false;
            if (auto live = list.lock())
                live->change([&](Entries& entries) { std::erase(entries, entry); });
        });
    }

    void operator()(A... arguments) const
    {
        const auto snapshot = list()->snapshot();
        for (const auto& entry : *snapshot)
            if (entry->isLive)
                entry->handler(arguments...);
    }

    std::size_t count() const { return list()->snapshot()->size(); }
    bool hasSubscribers() const { return count() > 0; }

private:
    struct Entry {
        explicit Entry(Handler h) : handler(std::move(h)) { }
        Handler handler;
        std::atomic<bool> isLive = true;
    };
    using Entries = std::vector<std::shared_ptr<Entry>>;

    // Copy-on-write list. While the event is being raised, changes are made to a copy, so that the loop over the
    // handlers stays valid.
    class List {
    public:
        std::shared_ptr<const Entries> snapshot() const
        {
            const std::lock_guard guard(_mutex);
            return _entries;
        }
        template <class F> void change(F edit)
        {
            const std::lock_guard guard(_mutex);
            if (_entries.use_count() > 1)
                _entries = std::make_shared<Entries>(*_entries);
            // `use_count` does not synchronize threads. This fence ensures that a thread that has just released its
            // snapshot has finished reading the list before it is edited.
            std::atomic_thread_fence(std::memory_order_acquire);
            edit(*_entries);
        }

    private:
        mutable std::mutex _mutex;
        std::shared_ptr<Entries> _entries = std::make_shared<Entries>();
    };

    // Created on first use, because a long document has thousands of events without subscribers.
    const std::shared_ptr<List>& list() const
    {
        std::call_once(_isListMade, [this] { _list = std::make_shared<List>(); });
        return _list;
    }

    mutable std::once_flag _isListMade;
    mutable std::shared_ptr<List> _list;
};
