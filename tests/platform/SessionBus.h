#pragma once

#include <QDBusConnection>
#include <QDBusConnectionInterface>
#include <QProcess>
#include <QTemporaryFile>

// Private D-Bus session bus on which a test simulates the desktop. It does not start the services of this computer. In
// a process, QDBusConnection::sessionBus() stays connected to the first bus, even if a later test creates another one.
class SessionBus {
public:
    SessionBus()
    {
        _rules.open();
        _rules.write(R"(<busconfig><listen>unix:tmpdir=/tmp</listen><policy context="default">
            <allow send_destination="*"/><allow receive_type="*"/><allow own="*"/></policy></busconfig>)");
        _rules.close();
        _daemon.start("dbus-daemon", {"--config-file=" + _rules.fileName(), "--nofork", "--print-address"});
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
    QTemporaryFile _rules;
    QProcess _daemon;
};
