#include <framework/Guard.h>
#include <platform/ShareService.h>

#include <filesystem>
#include <QDBusConnection>
#include <QDBusMessage>
#include <QDBusPendingCall>
#include <QDBusPendingCallWatcher>
#include <QDBusUnixFileDescriptor>
#include <QDir>
#include <QFile>
#include <QFileInfo>
#include <QProcess>
#include <QRandomGenerator>
#include <QTimer>
#include <QUrl>

using namespace std::chrono_literals;

namespace {

// Calls a D-Bus method. Returns true if it replies without an error.
Task<bool> call(QDBusMessage message)
{
    const auto bus = QDBusConnection::sessionBus();
    if (!bus.isConnected())
        co_return false; // calls would never finish
    const TaskSource<bool> answer;
    const auto watcher = std::make_shared<QDBusPendingCallWatcher>(bus.asyncCall(message));
    QObject::connect(watcher.get(), &QDBusPendingCallWatcher::finished, watcher.get(),
        [answer](const QDBusPendingCallWatcher* call) { answer.complete(!call->isError()); });
    co_return co_await answer.task();
}

// Waits for the result of a portal call. The call itself returns immediately, and a signal reports the result later.
class PortalRequest : public QObject {
    Q_OBJECT

public:
    const QString token = QStringLiteral("quillmark%1").arg(QRandomGenerator::global()->generate());
    const TaskSource<bool> isHandled; // also true if the user has canceled

    PortalRequest()
    {
        auto bus = QDBusConnection::sessionBus();
        const QString caller = bus.baseService().mid(1).replace(u'.', u'_');
        const QString path = QStringLiteral("/org/freedesktop/portal/desktop/request/%1/%2").arg(caller, token);
        bus.connect({}, path, QStringLiteral("org.freedesktop.portal.Request"), QStringLiteral("Response"), this,
            SLOT(onResponse(uint, QVariantMap)));
    }

private:
    Q_SLOT void onResponse(uint response, const QVariantMap& /*results*/)
    {
        constexpr uint failed = 2;
        isHandled.complete(response != failed);
    }
};

// Returns the name of the desktop entry of the default mail program, in lower case.
Task<QByteArray> mailProgram()
{
    const TaskSource<QByteArray> answer;
    auto* const command = new QProcess;
    const auto end = [answer, command] {
        answer.complete(command->readAllStandardOutput().toLower());
        command->deleteLater();
    };
    QObject::connect(command, &QProcess::errorOccurred, command, end);
    QObject::connect(command, &QProcess::finished, command, end);
    QTimer::singleShot(5s, command, &QProcess::kill);
    command->start(QStringLiteral("xdg-mime"),
        {QStringLiteral("query"), QStringLiteral("default"), QStringLiteral("x-scheme-handler/mailto")});
    co_return co_await answer.task();
}

// Returns the command line for Claws Mail or Thunderbird, and an empty list for other mail programs, which are called
// through the portal. Most portals pass the attachment in a mailto URL, where these two programs ignore it.
QStringList mailCommand(const QByteArray& program, const QString& path)
{
    const auto encode = [](const QString& text) { return QString::fromLatin1(QUrl::toPercentEncoding(text, "/")); };
    const auto subject = QStringLiteral("subject=") + encode(QFileInfo(path).completeBaseName());
    if (program.contains("claws-mail"))
        return {QStringLiteral("claws-mail"), QStringLiteral("--compose"), QStringLiteral("mailto:?") + subject,
            QStringLiteral("--attach"), path};
    // Without quotes, Thunderbird decodes the URL first, and then treats a comma in it as the end.
    if (program.contains("thunderbird"))
        return {QStringLiteral("thunderbird"), QStringLiteral("-compose"),
            subject + QStringLiteral(",attachment='file://%1'").arg(encode(path))};
    return {};
}

// Returns a path that can be part of a mailto URL, because portals do not encode it. For "A&B.pdf", creates a hard link
// with the encoded name "A%26B.pdf". The mail program decodes that name, and opens the original file.
QString pathForMailto(const QString& path)
{
    const QFileInfo file(path);
    const auto name = file.fileName().replace(u'%', QStringLiteral("%25")).replace(u'&', QStringLiteral("%26"));
    const auto other = file.dir().filePath(name);
    std::error_code failure; // ignored, because most names are not changed, and need no link
    std::filesystem::create_hard_link(
        QFile::encodeName(path).toStdString(), QFile::encodeName(other).toStdString(), failure);
    return QFile::exists(other) ? other : path;
}

Task<bool> mail(QString path)
{
    auto command = mailCommand(co_await mailProgram(), path);
    if (!command.isEmpty()) {
        const auto program = command.takeFirst();
        co_return QProcess::startDetached(program, command);
    }
    QFile file(pathForMailto(path));
    if (!file.open(QIODevice::ReadOnly))
        throw AccessDeniedError(QStringLiteral("Unable to share file."));
    auto message = QDBusMessage::createMethodCall(QStringLiteral("org.freedesktop.portal.Desktop"),
        QStringLiteral("/org/freedesktop/portal/desktop"), QStringLiteral("org.freedesktop.portal.Email"),
        QStringLiteral("ComposeEmail"));
    const QList<QDBusUnixFileDescriptor> attachments{QDBusUnixFileDescriptor(file.handle())};
    const auto request = std::make_shared<PortalRequest>();
    const QVariantMap options{{QStringLiteral("handle_token"), request->token},
        {QStringLiteral("subject"), QFileInfo(path).completeBaseName()},
        {QStringLiteral("attachment_fds"), QVariant::fromValue(attachments)}};
    message.setArguments({QString(), options});
    const bool isHandled = co_await call(message) && co_await request->isHandled.task();
    if (!isHandled && QFileInfo(file).fileName() != QFileInfo(path).fileName())
        file.remove(); // the user would see this hard link in the folder that is shown next
    co_return isHandled;
}

Task<bool> showInFolder(QString path)
{
    auto message = QDBusMessage::createMethodCall(QStringLiteral("org.freedesktop.FileManager1"),
        QStringLiteral("/org/freedesktop/FileManager1"), QStringLiteral("org.freedesktop.FileManager1"),
        QStringLiteral("ShowItems"));
    message.setArguments({QStringList(QUrl::fromLocalFile(path).toString(QUrl::FullyEncoded)), QString()});
    return call(message);
}

// Opens a folder in the file manager. Returns false if there is none. xdg-open may run as long as the file manager that
// it starts, so a timeout counts as success. The process may outlive this program.
Task<bool> openFolder(QString path)
{
    const TaskSource<bool> isOpen;
    auto* const command = new QProcess;
    command->setStandardOutputFile(QProcess::nullDevice());
    command->setStandardErrorFile(QProcess::nullDevice());
    const auto end = [isOpen, command](bool isHandled) {
        isOpen.complete(isHandled);
        command->deleteLater();
    };
    QObject::connect(command, &QProcess::errorOccurred, command, [end] { end(false); });
    QObject::connect(command, &QProcess::finished, command, [end](int exitCode) { end(exitCode == 0); });
    QTimer::singleShot(5s, command, [isOpen] { isOpen.complete(true); });
    command->start(QStringLiteral("xdg-open"), {path});
    co_return co_await isOpen.task();
}

} // namespace

Task<> ShareService::share(std::shared_ptr<IFile> file)
{
    Guard::isNotNull(file, "file");
    co_await toUi();
    const auto path = file->path();
    if (!co_await mail(path) && !co_await showInFolder(path) && !co_await openFolder(QFileInfo(path).absolutePath()))
        throw InvalidOperationError(QStringLiteral("No email application or file manager was found. Save the document, "
                                                   "and attach the file to an email yourself."));
}

#include "ShareService.moc"
