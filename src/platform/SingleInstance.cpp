#include <platform/SingleInstance.h>

#include <framework/Delay.h>
#include <framework/Errors.h>

#include <QDBusArgument>
#include <QDBusMessage>
#include <QDBusPendingCall>
#include <QDBusPendingCallWatcher>
#include <QStandardPaths>
#include <QUrl>

using namespace std::chrono_literals;

namespace {

const QString serviceName = QStringLiteral("org.quillmark.Quillmark");
const QString objectPath = QStringLiteral("/org/quillmark/Quillmark");
const QString interfaceName = QStringLiteral("org.freedesktop.Application");
const QString tileAction = QStringLiteral("OpenTile");
const QString shareAction = QStringLiteral("Share");

QString runtimeFile(const char* name)
{
    return QStandardPaths::writableLocation(QStandardPaths::RuntimeLocation) + QLatin1String(name);
}

QString socketAddress()
{
    return "unix:path=" + QString::fromLatin1(QUrl::toPercentEncoding(runtimeFile("/quillmark.socket"), "/"));
}

QDBusMessage createCall(const StartRequest& request)
{
    QVariantMap platformData;
    if (!request.activationToken.isEmpty())
        platformData.insert(QStringLiteral("activation-token"), request.activationToken);
    const auto call = [&](const char* member, QVariantList arguments) {
        auto message = QDBusMessage::createMethodCall(serviceName, objectPath, interfaceName, member);
        message.setArguments(arguments << platformData);
        return message;
    };
    const auto callAction = [&](const QString& name, const QStringList& texts) {
        return call("ActivateAction", {name, QVariantList(texts.begin(), texts.end())});
    };
    if (!request.tile.isEmpty())
        return callAction(tileAction, {request.tile});
    if (!request.action.isEmpty())
        return callAction(request.action, request.texts);
    if (request.areShared)
        return callAction(shareAction, request.files);
    if (request.files.isEmpty())
        return call("Activate", {});
    QStringList addresses;
    for (const auto& path : request.files)
        addresses << QUrl::fromLocalFile(path).toString(QUrl::FullyEncoded);
    return call("Open", {addresses});
}

// Returns no value for an unknown call.
std::optional<StartRequest> readCall(const QDBusMessage& message)
{
    const QString call = message.member() + ' ' + message.signature();
    const QVariantList arguments = message.arguments();
    StartRequest request;
    if (call == "Open asa{sv}") {
        for (const auto& address : arguments.at(0).toStringList())
            if (const QUrl url(address); url.isLocalFile())
                request.files << url.toLocalFile();
    } else if (call == "ActivateAction sava{sv}") {
        const QString name = arguments.at(0).toString();
        QStringList texts;
        for (const auto& text : qdbus_cast<QVariantList>(arguments.at(1)))
            texts << text.toString();
        request.areShared = name == shareAction;
        if (name == tileAction)
            request.tile = texts.value(0);
        else if (request.areShared)
            request.files = texts;
        else {
            request.action = name;
            request.texts = texts;
        }
    } else if (call != "Activate a{sv}")
        return std::nullopt;
    request.activationToken = qdbus_cast<QVariantMap>(arguments.last())["activation-token"].toString();
    return request;
}

Task<QDBusMessage> send(QDBusConnection connection, QDBusMessage message)
{
    const TaskSource<QDBusMessage> answer;
    const auto watcher = std::make_shared<QDBusPendingCallWatcher>(connection.asyncCall(message));
    QObject::connect(watcher.get(), &QDBusPendingCallWatcher::finished, watcher.get(),
        [answer](const QDBusPendingCallWatcher* call) { answer.complete(call->reply()); });
    co_return co_await answer.task();
}

} // namespace

SingleInstance::SingleInstance(QDBusConnection sessionBus)
    : _bus(std::move(sessionBus)), _lock(runtimeFile("/quillmark.lock"))
{
    _lock.setStaleLockTime(0); // only the end of the owning process releases the lock
}

SingleInstance::~SingleInstance()
{
    if (!_bus.isConnected())
        return;
    _bus.unregisterService(serviceName);
    _bus.unregisterObject(objectPath);
}

bool SingleInstance::tryBecomeFirst()
{
    if (_bus.isConnected()) {
        // Registered before the name, because other processes may send requests as soon as the name exists.
        _bus.registerVirtualObject(objectPath, this);
        return _bus.registerService(serviceName);
    }
    if (!_lock.tryLock())
        return _lock.error() != QLockFile::LockFailedError; // without a runtime folder, each instance is the first
    _server = std::make_unique<QDBusServer>(socketAddress());
    connect(_server.get(), &QDBusServer::newConnection, this,
        [this](QDBusConnection starter) { starter.registerVirtualObject(objectPath, this); });
    return true;
}

void SingleInstance::serve(std::function<void(const StartRequest&)> handler)
{
    _handler = std::move(handler);
    for (const auto& request : std::exchange(_waiting, {}))
        _handler(request);
}

QString SingleInstance::introspect(const QString& /*path*/) const
{
    return {};
}

bool SingleInstance::handleMessage(const QDBusMessage& message, const QDBusConnection& connection)
{
    const auto request = message.interface() == interfaceName ? readCall(message) : std::nullopt;
    if (!request)
        return false;
    connection.send(message.createReply());
    if (_handler)
        _handler(*request);
    else
        _waiting.push_back(*request);
    return true;
}

Task<bool> SingleInstance::forwardRequest(StartRequest request)
{
    const auto first = co_await connectToFirst();
    if (!first)
        co_return false;
    const auto answer = co_await send(*first, createCall(request));
    if (answer.type() != QDBusMessage::ErrorMessage)
        co_return true;
    // Tries to take the place of the first instance, which is probably about to end, and to release its name.
    for (int attempt = 0; attempt < 20; ++attempt) {
        co_await delay(50ms);
        if (tryBecomeFirst())
            co_return false;
    }
    throw InvalidOperationError(
        QStringLiteral("Quillmark is running, but is not responding: %1").arg(answer.errorMessage()));
}

// Returns no value if the first instance has ended, and this one has taken its place.
Task<std::optional<QDBusConnection>> SingleInstance::connectToFirst()
{
    if (_bus.isConnected())
        co_return _bus;
    // Tries repeatedly, because the first instance may have just started, and not have opened its socket yet.
    constexpr int attempts = 100;
    const QString name = QStringLiteral("quillmark-first");
    for (int attempt = 0; attempt < attempts; ++attempt) {
        const auto connection = QDBusConnection::connectToPeer(socketAddress(), name);
        if (connection.isConnected())
            co_return connection;
        QDBusConnection::disconnectFromPeer(name);
        co_await delay(50ms);
        if (tryBecomeFirst())
            co_return std::nullopt;
    }
    throw InvalidOperationError(QStringLiteral("Quillmark is running, but cannot be reached."));
}
