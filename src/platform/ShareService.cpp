#include <framework/Guard.h>
#include <framework/Logger.h>
#include <platform/ShareService.h>

#include <QDBusConnection>
#include <QDBusMessage>
#include <QDBusPendingCall>
#include <QDBusPendingCallWatcher>
#include <QDBusUnixFileDescriptor>
#include <QDesktopServices>
#include <QFile>
#include <QFileInfo>
#include <QUrl>

namespace {

// True when whoever was called has answered without an error.
Task<bool> call(QDBusMessage message)
{
    const auto bus = QDBusConnection::sessionBus();
    if (!bus.isConnected())
        co_return false; // its calls would never end
    const TaskSource<bool> answer;
    const auto watcher = std::make_shared<QDBusPendingCallWatcher>(bus.asyncCall(message));
    QObject::connect(watcher.get(), &QDBusPendingCallWatcher::finished, watcher.get(),
        [answer](const QDBusPendingCallWatcher* call) { answer.complete(!call->isError()); });
    co_return co_await answer.task();
}

Task<bool> mail(QString path)
{
    QFile file(path);
    if (!file.open(QIODevice::ReadOnly))
        throw AccessDeniedError(QStringLiteral("Unable to share file."));
    auto message = QDBusMessage::createMethodCall(QStringLiteral("org.freedesktop.portal.Desktop"),
        QStringLiteral("/org/freedesktop/portal/desktop"), QStringLiteral("org.freedesktop.portal.Email"),
        QStringLiteral("ComposeEmail"));
    const QList<QDBusUnixFileDescriptor> attachments{QDBusUnixFileDescriptor(file.handle())};
    const QVariantMap options{{QStringLiteral("subject"), QFileInfo(path).completeBaseName()},
        {QStringLiteral("attachment_fds"), QVariant::fromValue(attachments)}};
    message.setArguments({QString(), options});
    return call(message);
}

Task<bool> showInFolder(QString path)
{
    auto message = QDBusMessage::createMethodCall(QStringLiteral("org.freedesktop.FileManager1"),
        QStringLiteral("/org/freedesktop/FileManager1"), QStringLiteral("org.freedesktop.FileManager1"),
        QStringLiteral("ShowItems"));
    message.setArguments({QStringList(QUrl::fromLocalFile(path).toString(QUrl::FullyEncoded)), QString()});
    return call(message);
}

} // namespace

Task<> ShareService::share(std::shared_ptr<IFile> file)
{
    Guard::isNotNull(file, "file");
    co_await toUi();
    const auto path = file->path();
    if (co_await mail(path) || co_await showInFolder(path))
        co_return;
    if (!QDesktopServices::openUrl(QUrl::fromLocalFile(QFileInfo(path).absolutePath())))
        throw InvalidOperationError(QStringLiteral("No mail application and no file manager takes the file."));
}
