#include <framework/Threads.h>

#include <QThreadPool>

void runOnPool(std::function<void()> work)
{
    QThreadPool::globalInstance()->start(std::move(work));
}

void resumeOn(Side side, std::coroutine_handle<> coroutine)
{
    side == Side::Ui ? postToUi(coroutine) : runOnPool(coroutine);
}
