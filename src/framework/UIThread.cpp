#include <framework/UIThread.h>

#include <atomic>
#include <deque>
#include <QThread>

namespace {

// Runs posted functions on the UI thread, one per event. Never destroyed, because other threads may still post
// functions while the program ends. Functions that have not run by then are kept.
class Receiver : public QObject {
public:
    void post(std::function<void()> action)
    {
        {
            const std::lock_guard guard(_mutex);
            _posted.push_back(std::move(action));
        }
        QMetaObject::invokeMethod(this, [this] { runNext(); }, Qt::QueuedConnection);
    }

    void close()
    {
        const std::lock_guard guard(_mutex);
        _isClosed = true;
    }

    bool isAnythingPosted()
    {
        const std::lock_guard guard(_mutex);
        return !_posted.empty();
    }

private:
    void runNext()
    {
        std::unique_lock guard(_mutex);
        if (_isClosed)
            return;
        const auto action = std::move(_posted.front());
        _posted.pop_front();
        guard.unlock();
        runGuarded(action);
    }

    std::mutex _mutex;
    std::deque<std::function<void()>> _posted;
    bool _isClosed = false;
};

std::atomic<Receiver*> receiver = nullptr;

Receiver* initializedReceiver()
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
    receiver = new Receiver;
}

void UIThread::close()
{
    initializedReceiver()->close();
}

bool UIThread::isUIThread()
{
    return QThread::currentThread() == initializedReceiver()->thread();
}

void UIThread::invoke(std::function<void()> action, bool ignoreCurrentThread)
{
    auto* const uiThread = initializedReceiver();
    if (!action)
        return;
    if (!ignoreCurrentThread && isUIThread())
        return action();
    uiThread->post(std::move(action));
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

bool isAnythingPostedToUi()
{
    return initializedReceiver()->isAnythingPosted();
}
