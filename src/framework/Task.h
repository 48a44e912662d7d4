#pragma once

#include <framework/Errors.h>
#include <framework/Failures.h>
#include <framework/Threads.h>

#include <atomic>
#include <coroutine>
#include <memory>
#include <mutex>
#include <optional>
#include <stop_token>
#include <vector>

template <class T = void> class Task;

namespace task_detail {

// State that a task shares with its waiters.
class StateBase {
public:
    StateBase() = default;
    StateBase(const StateBase&) = delete;
    StateBase& operator=(const StateBase&) = delete;
    ~StateBase()
    {
        if (_failure && !_isObserved)
            reportFailure(_failure);
    }

    bool isDone() const { return _isDone.load(std::memory_order_acquire); }
    bool isFailed() const { return isDone() && _failure; }
    bool isCanceled() const { return isFailed() && isCancellation(_failure); }

    // Returns false if the task is already done, so that the caller continues without waiting.
    bool addWaiter(std::coroutine_handle<> coroutine)
    {
        const std::lock_guard guard(_mutex);
        if (isDone())
            return false;
        _waiters.push_back({coroutine, currentThreadKind()});
        return true;
    }

    void fail(std::exception_ptr failure) { _failure = std::move(failure); }

    void throwIfFailed()
    {
        if (!isDone())
            throw InvalidOperationError(QStringLiteral("The task has not finished yet."));
        _isObserved = true;
        if (_failure)
            std::rethrow_exception(_failure);
    }

    // Stores the outcome by calling `store`, and resumes the waiters. Returns false if there already is an outcome.
    // Each waiter is queued on the UI thread or on the pool, where it was running before. But if `next` is given, it
    // receives the first waiter that can continue on the current thread, and the caller must resume it.
    template <class F> bool finish(F store, std::coroutine_handle<>* next = nullptr)
    {
        std::vector<Waiter> waiters;
        {
            const std::lock_guard guard(_mutex);
            if (isDone())
                return false;
            store();
            _isDone.store(true, std::memory_order_release);
            waiters.swap(_waiters);
        }
        for (const auto& waiter : waiters) {
            if (next && !*next && waiter.threadKind == currentThreadKind())
                *next = waiter.coroutine;
            else
                resumeOn(waiter.threadKind, waiter.coroutine);
        }
        return true;
    }

private:
    struct Waiter {
        std::coroutine_handle<> coroutine;
        ThreadKind threadKind;
    };

    std::mutex _mutex;
    std::vector<Waiter> _waiters;
    std::exception_ptr _failure;
    std::atomic<bool> _isDone = false;
    std::atomic<bool> _isObserved = false;
};

template <class T> struct State : StateBase {
    std::optional<T> value;
};
template <> struct State<void> : StateBase { };

template <class T> struct PromiseBase {
    std::shared_ptr<State<T>> state = std::make_shared<State<T>>();

    Task<T> get_return_object() { return Task<T>(state); }
    std::suspend_never initial_suspend() const noexcept { return {}; }
    void unhandled_exception() noexcept { state->fail(std::current_exception()); }

    // Destroys the coroutine frame with its parameters before any waiter continues. A waiter that can continue on the
    // current thread is resumed directly, as after an ordinary return.
    struct Finish : std::suspend_always {
        template <class P> void await_suspend(std::coroutine_handle<P> coroutine) const noexcept
        {
            std::coroutine_handle<> next;
            {
                const auto state = std::move(coroutine.promise().state);
                coroutine.destroy();
                state->finish([] { }, &next);
            }
            if (next)
                next.resume();
        }
    };
    Finish final_suspend() const noexcept { return {}; }
};

template <class T> struct Promise : PromiseBase<T> {
    template <class V = T> void return_value(V&& value) { this->state->value.emplace(std::forward<V>(value)); }
};
template <> struct Promise<void> : PromiseBase<void> {
    void return_void() const noexcept { }
};

} // namespace task_detail

// Asynchronous operation. Return type of all coroutines in the program.
//
// A coroutine starts immediately, and runs to its first wait before the call returns. `co_await` returns its result or
// throws its failure, and continues where the caller was running: on the UI thread or on the pool. Several coroutines
// can await the same task. A failure that `co_await` or `result` has never thrown is reported when the last copy of the
// task is destroyed.
template <class T> class [[nodiscard]] Task {
public:
    using promise_type = task_detail::Promise<T>;
    using Result = T;

    explicit Task(std::shared_ptr<task_detail::State<T>> state) : _state(std::move(state)) { }

    bool isDone() const { return _state->isDone(); }
    bool isFailed() const { return _state->isFailed(); }
    bool isCanceled() const { return _state->isCanceled(); }

    // Returns the result of a finished task, or throws its failure.
    T result() const
    {
        _state->throwIfFailed();
        if constexpr (!std::is_void_v<T>)
            return take(_state);
    }

    // Marks a task that is intentionally not awaited. Its failure is still reported.
    void forget() const { }

    auto operator co_await() const& { return Awaiter{_state}; }
    auto operator co_await() && { return Awaiter{std::move(_state)}; }

private:
    struct Awaiter {
        std::shared_ptr<task_detail::State<T>> state;
        bool await_ready() const { return state->isDone(); }
        bool await_suspend(std::coroutine_handle<> coroutine) const { return state->addWaiter(coroutine); }
        T await_resume()
        {
            state->throwIfFailed();
            if constexpr (!std::is_void_v<T>)
                return take(std::move(state));
        }
    };

    // Moves the result if there is no other reference to the task, and copies it otherwise. A result that cannot be
    // copied is always moved, so only the first caller gets it.
    static T take(std::shared_ptr<task_detail::State<T>> state)
        requires(!std::is_void_v<T>)
    {
        if constexpr (std::is_copy_constructible_v<T>) {
            if (state.use_count() > 1)
                return *state->value;
            // `use_count` does not synchronize threads. This fence ensures that other threads have finished reading the
            // value before it is moved.
            std::atomic_thread_fence(std::memory_order_acquire);
        }
        return std::move(*state->value);
    }

    std::shared_ptr<task_detail::State<T>> _state;
};

// Task that is completed manually. Only the first outcome counts; later calls return false. Waiters are queued, and do
// not run during these calls. If the last copy of the source is destroyed without an outcome, the task is canceled.
template <class T = void> class TaskSource {
public:
    Task<T> task() const { return Task<T>(_shared->state); }

    template <class... V> bool complete(V&&... value) const
    {
        return _shared->state->finish([&] {
            if constexpr (!std::is_void_v<T>)
                _shared->state->value.emplace(std::forward<V>(value)...);
        });
    }
    bool fail(const std::exception_ptr& failure) const
    {
        return _shared->state->finish([&] { _shared->state->fail(failure); });
    }
    bool cancel() const { return fail(std::make_exception_ptr(CanceledError())); }

private:
    struct Shared {
        std::shared_ptr<task_detail::State<T>> state = std::make_shared<task_detail::State<T>>();
        ~Shared()
        {
            if (!state->isDone())
                state->finish([this] { state->fail(std::make_exception_ptr(CanceledError())); });
        }
    };
    std::shared_ptr<Shared> _shared = std::make_shared<Shared>();
};

inline Task<> completedTask()
{
    co_return;
}

// Throws CanceledError if the token is canceled. Long operations call it regularly.
inline void throwIfCancellationRequested(const std::stop_token& token)
{
    if (token.stop_requested())
        throw CanceledError();
}

// Waits for all tasks, and returns their failures in the order of the list.
inline Task<std::vector<std::exception_ptr>> failuresOf(std::vector<Task<>> tasks)
{
    std::vector<std::exception_ptr> failures;
    for (const auto& task : tasks) {
        try {
            co_await task;
        } catch (...) {
            failures.push_back(std::current_exception());
        }
    }
    co_return failures;
}

// Waits for all tasks, even if one fails, and then rethrows the first failure in the order of the list.
inline Task<> all(std::vector<Task<>> tasks)
{
    const auto failures = co_await failuresOf(std::move(tasks));
    if (!failures.empty())
        std::rethrow_exception(failures.front());
}

template <class T>
    requires(!std::is_void_v<T>)
Task<std::vector<T>> all(std::vector<Task<T>> tasks)
{
    std::vector<T> results;
    std::exception_ptr firstFailure;
    for (const auto& task : tasks) {
        try {
            results.push_back(co_await task);
        } catch (...) {
            if (!firstFailure)
                firstFailure = std::current_exception();
        }
    }
    if (firstFailure)
        std::rethrow_exception(firstFailure);
    co_return results;
}
