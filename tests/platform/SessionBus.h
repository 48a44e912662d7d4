#pragma once

#include <QDBusConnection>
#include <QDBusConnectionInterface>
#include <QProcess>

// A message bus of its own, where a test plays the desktop. A process connects to one bus only, the first.
class SessionBus {
public:
    SessionBus()
    {
        _daemon.start("dbus-daemon", {"--session", "--nofork", "--print-address"});
        _daemon.waitForReadyRead();
        const auto address = _daemon.readLine().trimmed();
        qputenv("DBUS_SESSION_BUS_ADDRESS", address);
        QDBusConnection::connectToBus(QString::fromUtf8(address), "server");
    }
    ~SessionBus()
    {
        QDBusConnection::disconnectFromBus("server");
        _daemon.terminate();
        _daemon.waitForFinished();
    }

    void offer(const QString& service, const QString& path, QObject* object)
    {
        QDBusConnection server("server");
        server.registerObject(path, object, QDBusConnection::ExportAllContents);
        server.registerService(service);
    }
    void withdraw(const QString& service) { QDBusConnection("server").unregisterService(service); }

    static bool isReached(const QString& service)
    {
        return QDBusConnection::sessionBus().interface()->isServiceRegistered(service);
    }

private:
    QProcess _daemon;
};
