#pragma once

#include <framework/Task.h>

#include <functional>
#include <QDBusConnection>
#include <QDBusUnixFileDescriptor>
#include <QObject>

// Handles requests to quit, and notifies the program when the computer suspends and resumes. The system delays suspend
// for some seconds, so that the program can store its data.
class SessionEvents : public QObject {
    Q_OBJECT

public:
    struct Handlers {
        // Request to quit by a signal, the system or the desktop session. May be called repeatedly.
        std::function<void(bool isSignal)> end;
        std::function<Task<>()> sleep;
        std::function<Task<>()> wake;
    };

    explicit SessionEvents(Handlers handlers, QDBusConnection systemBus = QDBusConnection::systemBus());
    ~SessionEvents() override;

    bool eventFilter(QObject* receiver, QEvent* event) override;

private:
    Q_SLOT void onPrepareForSleep(bool isSuspending);
    void watchSignals();
    Task<> handleSuspend();
    Task<> delaySuspend();

    const Handlers _handlers;
    QDBusConnection _bus;
    QDBusUnixFileDescriptor _delay; // logind delays suspend while this is open
};
