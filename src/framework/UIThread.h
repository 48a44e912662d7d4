#pragma once

#include <framework/Task.h>

// Runs functions on the UI thread, in the order of the calls. Coroutines use `co_await toUi()` instead.
class UIThread {
public:
    // Makes the calling thread the UI thread. Call it once, after creating the application object.
    static void initialize();
    static bool isUIThread();
    // Prevents all pending and later functions from running, because the objects that they use are being destroyed.
    static void close();

    // Queues the function on the UI thread. Its failure is passed to `reportFailure`. If `ignoreCurrentThread` is
    // false, and the caller is on the UI thread, calls the function immediately, and throws its failure.
    static void invoke(std::function<void()> action, bool ignoreCurrentThread = true);

    // Like `invoke`, but returns a task with the result or the failure of the function. If the function returns a task,
    // waits for that, too.
    template <class F> static auto invokeAsync(F function, bool ignoreCurrentThread = true)
    {
        const bool isHere = isUIThread();
        return run(std::move(function), ignoreCurrentThread || !isHere);
    }

private:
    template <class R> struct Result {
        using Type = R;
    };
    template <class T> struct Result<Task<T>> {
        using Type = T;
    };

    struct AfterPost : std::suspend_always {
        void await_suspend(std::coroutine_handle<> coroutine) const { resumeOn(ThreadKind::Ui, coroutine); }
    };

    template <class F, class R = std::invoke_result_t<F&>>
    static Task<typename Result<R>::Type> run(F function, bool isPosted)
    {
        if (isPosted)
            co_await AfterPost();
        if constexpr (std::is_same_v<R, Task<typename Result<R>::Type>>)
            co_return co_await function();
        else
            co_return function();
    }
};
