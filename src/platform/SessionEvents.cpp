#include <framework/Logger.h>
#include <framework/Steps.h>
#include <platform/SessionEvents.h>

#include <array>
#include <csignal>
#include <QDBusMessage>
#include <QDBusPendingCallWatcher>
#include <QDBusPendingReply>
#include <QGuiApplication>
#include <QPointer>
#include <QSocketNotifier>
#include <sys/socket.h>
#include <unistd.h>

namespace {

constexpr std::array quitSignals{SIGTERM, SIGINT, SIGHUP};

const QString service = QStringLiteral("org.freedesktop.login1");
const QString path = QStringLiteral("/org/freedesktop/login1");
const QString manager = QStringLiteral("org.freedesktop.login1.Manager");

// A signal handler may only call async-signal-safe functions. So it writes to this pipe, which the event loop reads.
std::array<int, 2> signalPipe{-1, -1};

void onSignal(int /*signal*/)
{
    const char mark = 1;
    [[maybe_unused]] const auto written = ::write(signalPipe[1], &mark, 1);
}

} // namespace

SessionEvents::SessionEvents(Handlers handlers, QDBusConnection systemBus)
    : _handlers(std::move(handlers)), _bus(std::move(systemBus))
{
    watchSignals();
    if (qGuiApp)
        qGuiApp->installEventFilter(this);
    if (!_bus.isConnected())
        return;
    _bus.connect(service, path, manager, QStringLiteral("PrepareForSleep"), this, SLOT(onPrepareForSleep(bool)));
    delaySuspend().forget();
}

SessionEvents::~SessionEvents()
{
    for (const int signal : quitSignals)
        std::signal(signal, SIG_DFL);
    for (int& end : signalPipe)
        ::close(std::exchange(end, -1));
}

void SessionEvents::watchSignals()
{
    if (::socketpair(AF_UNIX, SOCK_STREAM | SOCK_CLOEXEC | SOCK_NONBLOCK, 0, signalPipe.data()) != 0) {
        Logger::write(SeverityLevel::Warning, QStringLiteral("Signals such as SIGTERM cannot be handled."));
        return;
    }
    auto* const reader = new QSocketNotifier(signalPipe[0], QSocketNotifier::Read, this);
    connect(reader, &QSocketNotifier::activated, this, [this] {
        char marks[16];
        [[maybe_unused]] const auto read = ::read(signalPipe[0], marks, sizeof marks);
        _handlers.end(true);
    });
    for (const int signal : quitSignals)
        std::signal(signal, onSignal);
}

// Passes quit events, such as at the end of an X11 session, to the handler, so that the program stores its data before
// it ends. The session manager's earlier request to save is ignored, because the session may continue after it, and the
// program saves its data all the time.
bool SessionEvents::eventFilter(QObject* receiver, QEvent* event)
{
    const bool isQuit = receiver == qGuiApp && event->type() == QEvent::Quit;
    if (isQuit)
        _handlers.end(false);
    return isQuit;
}

void SessionEvents::onPrepareForSleep(bool isSuspending)
{
    if (isSuspending) {
        handleSuspend().forget();
        return;
    }
    delaySuspend().forget();
    withLoggedFailure(_handlers.wake()).forget();
}

Task<> SessionEvents::handleSuspend()
{
    // Closing this file descriptor at the end of the function lets the computer suspend. `delaySuspend` opens a new one
    // on resume.
    const auto delay = std::exchange(_delay, {});
    co_await withLoggedFailure(_handlers.sleep());
}

// Asks logind to delay suspend. If that is refused, the program stores what it can before the computer suspends.
Task<> SessionEvents::delaySuspend()
{
    const QPointer self(this);
    auto call = QDBusMessage::createMethodCall(service, path, manager, QStringLiteral("Inhibit"));
    call.setArguments({QStringLiteral("sleep"), QStringLiteral("Quillmark"), QStringLiteral("Saving documents"),
        QStringLiteral("delay")});
    const TaskSource<QDBusUnixFileDescriptor> answer;
    QDBusPendingCallWatcher watcher(_bus.asyncCall(call));
    connect(&watcher, &QDBusPendingCallWatcher::finished, &watcher, [answer](const QDBusPendingCallWatcher* finished) {
        const QDBusPendingReply<QDBusUnixFileDescriptor> reply = *finished;
        answer.complete(reply.isError() ? QDBusUnixFileDescriptor() : reply.value());
    });
    const auto delay = co_await answer.task();
    if (self)
        _delay = delay;
}
