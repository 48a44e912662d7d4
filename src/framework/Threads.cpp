#include <framework/Failures.h>
#include <framework/Threads.h>

#include <QCoreApplication>
#include <QThread>
#include <QThreadPool>

bool isOnUiThread()
{
    const auto* application = QCoreApplication::instance();
    return application && QThread::currentThread() == application->thread();
}

void postToUi(std::function<void()> work)
{
    auto guarded = [work = std::move(work)] {
        try {
            work();
        } catch (...) {
            reportFailure(std::current_exception());
        }
    };
    QMetaObject::invokeMethod(QCoreApplication::instance(), std::move(guarded), Qt::QueuedConnection);
}

void runOnPool(std::function<void()> work)
{
    QThreadPool::globalInstance()->start(std::move(work));
}

void resumeOn(Side side, std::coroutine_handle<> coroutine)
{
    side == Side::Ui ? postToUi(coroutine) : runOnPool(coroutine);
}
