#pragma once

#include <framework/Task.h>

// The way to the UI thread for code that is no coroutine; coroutines say `co_await toUi()`. What is posted runs in the
// order in which it was posted.
class UIThread {
public:
    // Makes the calling thread the UI thread: once, at the program's start, after the application object was created.
    static void initialize();
    static bool isUIThread();
    // From now on nothing that was or will be posted runs: what it would work on is gone.
    static void close();

    // Runs the action on the UI thread, after whatever runs there now. A failure goes to the global failure handler.
    // With `ignoreCurrentThread` false, a call from the UI thread runs it at once, and the failure reaches the caller.
    static void invoke(std::function<void()> action, bool ignoreCurrentThread = true);

    // As `invoke`; the task gives the function's result or failure. A function that returns a task is awaited there.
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
        void await_suspend(std::coroutine_handle<> coroutine) const { resumeOn(Side::Ui, coroutine); }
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
