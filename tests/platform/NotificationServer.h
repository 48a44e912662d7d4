#pragma once

#include "SessionBus.h"

#include <QVariantMap>

// Notification server of a desktop, on a D-Bus session bus of its own.
class NotificationServer : public QObject {
    Q_OBJECT
    Q_CLASSINFO("D-Bus Interface", "org.freedesktop.Notifications")

public:
    NotificationServer() { _bus.offer("org.freedesktop.Notifications", "/org/freedesktop/Notifications", this); }

    void leave() { _bus.withdraw("org.freedesktop.Notifications"); }

    QStringList shown; // each as "summary|body|actions|silent"

public Q_SLOTS:
    QStringList GetCapabilities() { return {"body", "body-markup", "actions"}; }
    uint Notify(const QString&, uint, const QString&, const QString& summary, const QString& body,
        const QStringList& actions, const QVariantMap& hints, int)
    {
        shown +=
            QStringList{summary, body, actions.value(0), hints.contains("suppress-sound") ? "silent" : ""}.join('|');
        return uint(shown.size());
    }

Q_SIGNALS:
    void ActionInvoked(uint id, const QString& action);
    void NotificationClosed(uint id, uint reason);

private:
    SessionBus _bus;
};
