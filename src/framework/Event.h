#pragma once

#include <atomic>
#include <functional>
#include <memory>
#include <mutex>
#include <utility>
#include <vector>

// A subscriber's hold on an event: the handler is called until this object is destroyed or reset.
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

// Something that happens, and whoever wants to hear of it. Handlers are called in the order of subscription, on the
// thread that raises the event; one that throws ends the raise and its failure reaches the raiser. Handlers added
// during a raise hear the next one; a subscription that has ended is never called again, not even by a raise in
// progress. Only a raise on another thread may still be inside the handler while its subscription ends: handlers of
// such events hold what they use.
template <class... A> class Event {
public:
    using Handler = std::function<void(A...)>;

    Event() = default;
    Event(const Event&) = delete;
    Event& operator=(const Event&) = delete;

    // Listening changes nothing: whoever may only read the owner may listen as well.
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

    // A raise goes on with the entries that it began with: while one runs, changes are made to a copy.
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
            std::atomic_thread_fence(std::memory_order_acquire); // after the reads of a raise that has just ended
            edit(*_entries);
        }

    private:
        mutable std::mutex _mutex;
        std::shared_ptr<Entries> _entries = std::make_shared<Entries>();
    };

    // Made for the first who asks: a long document has thousands of events that nobody listens to.
    const std::shared_ptr<List>& list() const
    {
        std::call_once(_isListMade, [this] { _list = std::make_shared<List>(); });
        return _list;
    }

    mutable std::once_flag _isListMade;
    mutable std::shared_ptr<List> _list;
};
