#pragma once

#include <framework/Task.h>
#include <QCoreApplication>
#include <QElapsedTimer>
#include <stdexcept>

// Runs the event loop until the condition holds. Returns false if that takes longer than the limit.
template <class F> bool waitUntil(F condition, int limitInMs = 10'000)
{
    QElapsedTimer timer;
    timer.start();
    while (!condition()) {
        if (timer.elapsed() > limitInMs)
            return false;
        QCoreApplication::processEvents(QEventLoop::AllEvents, 5);
        QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
    }
    return true;
}

// Waits until the thread pool is idle and no posted call is pending. Returns false after 30 seconds.
inline bool waitForWork()
{
    // The pool is checked first, because its last job may post a call to the UI thread.
    return waitUntil([] { return !isPoolBusy() && !isAnythingPostedToUi(); }, 30'000);
}

// Waits for a task and returns its result, for tests that are not coroutines. Rethrows the exception of the task.
template <class T> T await(Task<T> task, int limitInMs = 30'000)
{
    if (!waitUntil([&] { return task.isDone(); }, limitInMs))
        throw std::runtime_error("The task did not finish in time.");
    return task.result();
}
