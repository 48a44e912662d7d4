#pragma once

#include <framework/Task.h>
#include <QCoreApplication>
#include <QElapsedTimer>
#include <stdexcept>

// Runs the event loop until the condition holds; false when that takes longer than the limit.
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

// Lets what runs on the pool, or was posted, come to its end; false when it goes on and on.
inline bool waitForWork()
{
    // In this order: the last that the pool does may be to post.
    return waitUntil([] { return !isPoolBusy() && !isAnythingPostedToUi(); }, 30'000);
}

// The result of a task, for tests that are no coroutines themselves; throws what the task throws.
template <class T> T await(Task<T> task, int limitInMs = 30'000)
{
    if (!waitUntil([&] { return task.isDone(); }, limitInMs))
        throw std::runtime_error("The task did not finish in time.");
    return task.result();
}
