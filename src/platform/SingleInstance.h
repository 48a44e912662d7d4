#pragma once

#include <framework/Task.h>

#include <functional>
#include <optional>
#include <QDBusConnection>
#include <QDBusServer>
#include <QDBusVirtualObject>
#include <QLockFile>

// Request that a starting process sends to the instance that is already running. An empty request only activates the
// window.
struct StartRequest {
    QStringList files = {}; // absolute paths
    bool areShared = false; // whether the files were shared by another program
    QString tile = {}; // token of the document, if its launcher in the desktop's menu was used
    QString action = {}; // name of a command that gets `texts` as arguments
    QStringList texts = {};
    QString activationToken = {}; // with it, the desktop lets the window come to the front
};

// Ensures that only one process serves all starts of the program. The first process owns the name on the session bus.
// Later ones send their request to it, and end. The desktop can send the same requests, because they use the standard
// interface org.freedesktop.Application. Without a session bus, uses a socket in the user's runtime folder.
class SingleInstance : public QDBusVirtualObject {
    Q_OBJECT

public:
    explicit SingleInstance(QDBusConnection sessionBus = QDBusConnection::sessionBus());
    ~SingleInstance() override;

    // Returns false if the program is already running. If two processes call it at the same time, only one of them
    // succeeds.
    bool tryBecomeFirst();
    // Passes the requests of later starts to the handler, on the UI thread. First passes those that have already
    // arrived.
    void serve(std::function<void(const StartRequest&)> handler);

    // Sends the request to the running instance, and waits for its reply. Returns false if that instance has ended
    // meanwhile, and this one has taken its place.
    Task<bool> forwardRequest(StartRequest request);

private:
    QString introspect(const QString& path) const override;
    bool handleMessage(const QDBusMessage& message, const QDBusConnection& connection) override;

    Task<std::optional<QDBusConnection>> connectToFirst();

    QDBusConnection _bus;
    QLockFile _lock; // locked by the first instance if there is no session bus
    std::unique_ptr<QDBusServer> _server;
    std::function<void(const StartRequest&)> _handler;
    std::vector<StartRequest> _waiting;
};
