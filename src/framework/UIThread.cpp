#include <framework/UIThread.h>

#include <atomic>
#include <QThread>

namespace {

// Lives on the UI thread and receives what is posted there. Never destroyed: others may still post while the program
// ends.
std::atomic<QObject*> receiver = nullptr;

QObject* initializedReceiver()
{
    if (auto* initialized = receiver.load())
        return initialized;
    throw InvalidOperationError(
        QStringLiteral("UIThread must be initialized by the application container before use."));
}

} // namespace

void UIThread::initialize()
{
    if (receiver)
        throw InvalidOperationError(
            QStringLiteral("UIThread cannot be initialized twice in the same process execution."));
    receiver = new QObject;
}

bool UIThread::isUIThread()
{
    return QThread::currentThread() == initializedReceiver()->thread();
}

void UIThread::invoke(std::function<void()> action, bool ignoreCurrentThread)
{
    if (!ignoreCurrentThread && isUIThread())
        return action();
    auto guarded = [action = std::move(action)] { runGuarded(action); };
    QMetaObject::invokeMethod(initializedReceiver(), std::move(guarded), Qt::QueuedConnection);
}

bool isOnUiThread()
{
    const auto* initialized = receiver.load();
    return initialized && QThread::currentThread() == initialized->thread();
}

void postToUi(std::function<void()> work)
{
    UIThread::invoke(std::move(work));
}
