#include <framework/Failures.h>
#include <framework/Logger.h>
#include <framework/UIThread.h>
#include <platform/NotificationXml.h>
#include <platform/ToastService.h>

#include <QDBusConnection>
#include <QDBusPendingCallWatcher>
#include <QDBusPendingReply>
#include <unordered_map>

namespace {

const auto server = QStringLiteral("org.freedesktop.Notifications");
const auto serverPath = QStringLiteral("/org/freedesktop/Notifications");

QDBusMessage serverCall(const QString& method)
{
    return QDBusMessage::createMethodCall(server, serverPath, server, method);
}

} // namespace

// Shows toasts, and calls the handler of a toast when the user activates it.
class ToastListener : public QObject, public std::enable_shared_from_this<ToastListener> {
    Q_OBJECT

public:
    explicit ToastListener(ToastService::ShowFallback showFallback) : _showFallback(std::move(showFallback))
    {
        auto bus = QDBusConnection::sessionBus();
        bus.connect(server, serverPath, server, QStringLiteral("ActionInvoked"), this,
            SLOT(onToastActivated(quint32, QString)));
        bus.connect(
            server, serverPath, server, QStringLiteral("NotificationClosed"), this, SLOT(onToastDismissed(quint32)));
        const auto* answer =
            new QDBusPendingCallWatcher(bus.asyncCall(serverCall(QStringLiteral("GetCapabilities"))), this);
        connect(answer, &QDBusPendingCallWatcher::finished, this, [this](QDBusPendingCallWatcher* call) {
            const QDBusPendingReply<QStringList> capabilities = *call;
            _supportsMarkup = !capabilities.isValid() || capabilities.value().contains(QStringLiteral("body-markup"));
            call->deleteLater();
        });
    }

    void show(const NotificationXml::Notification& notification, std::function<void()> onActivated)
    {
        QVariantMap hints;
        if (notification.isSilent)
            hints.insert(QStringLiteral("suppress-sound"), true);
        const auto summary = notification.texts.empty() ? QString() : notification.texts.front();
        const auto body = notification.texts.size() < 2 ? QString() : notification.texts[1];
        const auto bus = QDBusConnection::sessionBus();
        if (!bus.isConnected())
            return showFallback(summary, body, QStringLiteral("There is no session bus.")); // calls would never finish
        const QStringList actions =
            onActivated ? QStringList{QStringLiteral("default"), QStringLiteral("Open")} : QStringList();
        auto message = serverCall(QStringLiteral("Notify"));
        message.setArguments({QStringLiteral("Quillmark"), 0U, notification.image, summary,
            _supportsMarkup ? NotificationXml::escaped(body) : body, actions, hints,
            notification.isLong ? 25'000 : 7'000});

        const auto* answer = new QDBusPendingCallWatcher(bus.asyncCall(message), this);
        const auto onAnswer = [this, onActivated, summary, body](QDBusPendingCallWatcher* call) {
            const QDBusPendingReply<quint32> id = *call;
            if (!id.isValid())
                showFallback(summary, body, id.error().message());
            else if (onActivated)
                _toasts[id.value()] = onActivated;
            call->deleteLater();
        };
        connect(answer, &QDBusPendingCallWatcher::finished, this, onAnswer);
    }

private:
    void showFallback(const QString& summary, const QString& body, const QString& reason)
    {
        Logger::write(SeverityLevel::Information, QStringLiteral("The desktop cannot show notifications: ") + reason);
        if (_showFallback && body.isEmpty())
            _showFallback(QStringLiteral("Quillmark"), summary);
        else if (_showFallback)
            _showFallback(summary, body);
    }

    Q_SLOT void onToastActivated(quint32 id, const QString& /*action*/)
    {
        // Removed first, because the handler may show the next toast.
        if (const auto toast = _toasts.extract(id); !toast.empty())
            runGuarded(toast.mapped());
    }
    Q_SLOT void onToastDismissed(quint32 id) { _toasts.erase(id); }

    const ToastService::ShowFallback _showFallback;
    std::unordered_map<quint32, std::function<void()>> _toasts;
    bool _supportsMarkup = true; // assumed until the notification server reports its capabilities
};

ToastService::ToastService(QString logoPath, ShowFallback showFallback)
    : _logoPath(std::move(logoPath)), _listener(std::make_shared<ToastListener>(std::move(showFallback)))
{
    if (_logoPath.isNull())
        throw MissingArgumentError(QStringLiteral("logoPath"));
}

ToastService::~ToastService() = default;

void ToastService::create(QString message, bool isShortDuration, bool isSilent, std::function<void()> onActivated)
{
    displayToast(createContent(_logoPath, std::nullopt, message, isShortDuration, isSilent), std::move(onActivated));
}

void ToastService::create(
    QString title, QString message, bool isShortDuration, bool isSilent, std::function<void()> onActivated)
{
    displayToast(createContent(_logoPath, title, message, isShortDuration, isSilent), std::move(onActivated));
}

QString ToastService::createContent(const QString& logoPath, const std::optional<QString>& title,
    const QString& message, bool isShortDuration, bool isSilent)
{
    const auto binding = title ? QStringLiteral("<binding template='ToastImageAndText02'>")
                               : QStringLiteral("<binding template='ToastImageAndText01'>");
    const auto texts = title ? std::vector{*title, message} : std::vector{message};
    const auto document = (isShortDuration ? QStringLiteral("<toast>") : QStringLiteral("<toast duration='long'>"))
        + QStringLiteral("<visual version='1'>") + binding
        + NotificationXml::image(logoPath, QStringLiteral("Quillmark")) + NotificationXml::texts(texts)
        + QStringLiteral("</binding></visual>") + (isSilent ? QStringLiteral("<audio silent='true'/>") : QString())
        + QStringLiteral("</toast>");
    return QString(document).replace(u'\'', u'"'); // quotation marks within texts are escaped
}

void ToastService::displayToast(const QString& content, std::function<void()> onActivated)
{
    const auto show = [listener = _listener, content, onActivated] {
        listener->show(NotificationXml::read(content), onActivated);
    };
    // If called on the UI thread, runs immediately, because the program may be closing, and not return to the event
    // loop.
    UIThread::invoke(show, false);
}

#include "ToastService.moc"
