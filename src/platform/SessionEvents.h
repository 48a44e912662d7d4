#pragma once

#include <framework/Task.h>

#include <functional>
#include <QDBusConnection>
#include <QDBusUnixFileDescriptor>
#include <QObject>

// What happens around the program that it must be ready for: somebody wants it to end, or the computer goes to sleep,
// which waits some seconds for whoever still has something to store.
class SessionEvents : public QObject {
    Q_OBJECT

public:
    struct Handlers {
        std::function<void(bool isSignal)> end; // a terminal, the system or the session wants it; may come again
        std::function<Task<>()> sleep;
        std::function<Task<>()> wake;
    };

    explicit SessionEvents(Handlers handlers, QDBusConnection systemBus = QDBusConnection::systemBus());
    ~SessionEvents() override;

    bool eventFilter(QObject* receiver, QEvent* event) override;

private:
    Q_SLOT void onPrepareForSleep(bool isFallingAsleep);
    void watchSignals();
    Task<> fallAsleep();
    Task<> askForTime();

    const Handlers _handlers;
    QDBusConnection _bus;
    QDBusUnixFileDescriptor _delay; // the computer stays awake while this is open
};
