#pragma once

#include <framework/Task.h>

#include <functional>
#include <optional>
#include <QDBusConnection>
#include <QDBusServer>
#include <QDBusVirtualObject>
#include <QLockFile>

// What a start of the program asks for. Without anything it only wants to see the window.
struct StartRequest {
    QStringList files = {}; // absolute paths
    bool areShared = false; // by another program
    QString tile = {}; // the token that a launcher carries
    QString action = {}; // the name of a command, which takes these texts
    QStringList texts = {};
    QString activationToken = {}; // with it the desktop lets the window come to the front
};

// One process serves all starts: the first one owns the program's name, later ones hand their request over and end.
// The desktop may ask for the same things. Both speak to it over the session bus or, where there is none, over a socket
// in the user's runtime folder.
class SingleInstance : public QDBusVirtualObject {
    Q_OBJECT

public:
    explicit SingleInstance(QDBusConnection sessionBus = QDBusConnection::sessionBus());
    ~SingleInstance() override;

    // False: the program runs already. Of two that ask at the same moment, one is the first.
    bool tryBecomeFirst();
    // Tells the requests of later starts, on the UI thread, and at once those that have come before.
    void serve(std::function<void(const StartRequest&)> handler);

    // Done when the running program has answered. False when that was just ending: this one has its place now.
    Task<bool> handOver(StartRequest request);

private:
    QString introspect(const QString& path) const override;
    bool handleMessage(const QDBusMessage& message, const QDBusConnection& connection) override;

    Task<std::optional<QDBusConnection>> connectToFirst();

    QDBusConnection _bus;
    QLockFile _lock; // of the socket
    std::unique_ptr<QDBusServer> _server;
    std::function<void(const StartRequest&)> _handler;
    std::vector<StartRequest> _waiting;
};
