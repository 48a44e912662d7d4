#include "Disk.h"
#include "SessionBus.h"

#include <framework/ReplaceFile.h>
#include <platform/ShareService.h>
#include <QDBusArgument>
#include <QDBusContext>
#include <QDBusObjectPath>
#include <QDBusUnixFileDescriptor>
#include <QFileInfo>
#include <QTemporaryDir>
#include <QUrl>
#include <unistd.h>

namespace {

class MailPortal : public QObject, protected QDBusContext {
    Q_OBJECT
    Q_CLASSINFO("D-Bus Interface", "org.freedesktop.portal.Email")

public:
    QString subject;
    QByteArray attachment;
    QString attachmentName;
    uint response = 0;

public Q_SLOTS:
    QDBusObjectPath ComposeEmail(const QString& /*window*/, const QVariantMap& options)
    {
        subject = options["subject"].toString();
        const auto files = qdbus_cast<QList<QDBusUnixFileDescriptor>>(options["attachment_fds"]);
        const QFileInfo opened(QStringLiteral("/proc/self/fd/%1").arg(files.at(0).fileDescriptor()));
        attachmentName = QFileInfo(opened.symLinkTarget()).fileName();
        attachment.resize(100);
        attachment.resize(::read(files.at(0).fileDescriptor(), attachment.data(), 100));
        const QString caller = message().service().mid(1).replace('.', '_');
        const auto path =
            "/org/freedesktop/portal/desktop/request/" + caller + '/' + options["handle_token"].toString();
        auto answer = QDBusMessage::createSignal(path, "org.freedesktop.portal.Request", "Response");
        answer.setArguments({response, QVariantMap()});
        connection().send(answer);
        return QDBusObjectPath(path);
    }
};

class FileManager : public QObject {
    Q_OBJECT
    Q_CLASSINFO("D-Bus Interface", "org.freedesktop.FileManager1")

public:
    QStringList shown;

public Q_SLOTS:
    void ShowItems(const QStringList& addresses, const QString& /*startupId*/) { shown = addresses; }
};

class ShareServiceTest : public Disk {
protected:
    ShareServiceTest()
    {
        qputenv("PATH", _commands.path().toUtf8() + ':' + _path);
        createCommand("xdg-mime", "echo other.desktop");
    }
    ~ShareServiceTest() override { qputenv("PATH", _path); }

    // Creates a shell script that replaces a command, such as xdg-open. `outputOf` returns what it writes to $0.txt.
    void createCommand(const QString& name, const QByteArray& script)
    {
        QFile command(_commands.filePath(name));
        ASSERT_TRUE(command.open(QIODevice::WriteOnly));
        command.write("#!/bin/sh\n" + script);
        command.setPermissions(QFile::ReadOwner | QFile::WriteOwner | QFile::ExeOwner);
    }
    QString outputOf(const QString& name) const
    {
        return QString::fromUtf8(readFile(_commands.filePath(name) + ".txt").value_or(""));
    }

private:
    const QTemporaryDir _commands;
    const QByteArray _path = qgetenv("PATH");
};

} // namespace

TEST_F(ShareServiceTest, fileIsAttachedToAMailOrShownInItsFolder)
{
    SessionBus bus;
    MailPortal portal;
    FileManager manager;
    bus.offer("org.freedesktop.portal.Desktop", "/org/freedesktop/portal/desktop", &portal);
    bus.offer("org.freedesktop.FileManager1", "/org/freedesktop/FileManager1", &manager);
    if (!SessionBus::isReached("org.freedesktop.FileManager1"))
        GTEST_SKIP() << "An earlier test has connected this process to another bus: run this one alone.";

    ShareService service;
    const auto file = createFile("My notes.v2.pdf", "%PDF");
    constexpr uint sent = 0, canceled = 1, hasNoMailProgram = 2;
    for (const uint response : {sent, canceled}) {
        portal.response = response;
        await(service.share(file));
        EXPECT_EQ(portal.subject, "My notes.v2");
        EXPECT_EQ(portal.attachment, "%PDF");
        EXPECT_TRUE(manager.shown.isEmpty());
    }
    portal.response = sent;
    await(service.share(createFile("Smith & Co, 20%.pdf")));
    EXPECT_EQ(portal.subject, "Smith & Co, 20%");
    EXPECT_EQ(portal.attachmentName, "Smith %26 Co, 20%25.pdf");

    const QStringList address(QUrl::fromLocalFile(file->path()).toString(QUrl::FullyEncoded));
    portal.response = hasNoMailProgram;
    await(service.share(file));
    EXPECT_EQ(std::exchange(manager.shown, {}), address);
    await(service.share(createFile("Shown/Smith & Co.pdf")));
    EXPECT_EQ(QDir(path("Shown")).entryList(QDir::Files), QStringList("Smith & Co.pdf"));
    manager.shown.clear();

    bus.withdraw("org.freedesktop.portal.Desktop");
    await(service.share(file));
    EXPECT_EQ(std::exchange(manager.shown, {}), address);

    const auto letter = createFile("Terms, 100%.pdf", "%PDF");
    const QString subject = "subject=Terms%2C%20100%25";
    const struct {
        QByteArray desktopFile;
        QString command, arguments;
    } cases[] = {
        {"org.mozilla.Thunderbird.desktop", "thunderbird",
            "-compose " + subject + ",attachment='file://" + path("Terms%2C%20100%25.pdf") + u'\''},
        {"claws-mail.desktop", "claws-mail", "--compose mailto:?" + subject + " --attach " + letter->path()},
    };
    for (const auto& [desktopFile, command, arguments] : cases) {
        createCommand("xdg-mime", "echo " + desktopFile);
        createCommand(command, "echo -n \"$*\" > $0.new; mv $0.new $0.txt");
        await(service.share(letter));
        EXPECT_TRUE(waitUntil([&] { return !outputOf(command).isEmpty(); }));
        EXPECT_EQ(outputOf(command), arguments);
        EXPECT_TRUE(manager.shown.isEmpty());
    }
}

TEST_F(ShareServiceTest, folderIsOpenedWithoutASessionBus)
{
    qputenv("DBUS_SESSION_BUS_ADDRESS", "unix:path=/nowhere");
    if (QDBusConnection::sessionBus().isConnected())
        GTEST_SKIP() << "An earlier test has connected this process to a bus: run this one alone.";
    const auto file = createFile("My notes.pdf", "%PDF");
    createCommand("xdg-open", "echo -n \"$1\" > $0.txt");
    await(ShareService().share(file));
    EXPECT_EQ(outputOf("xdg-open"), QFileInfo(file->path()).absolutePath());
    createCommand("xdg-open", "exit 3");
    EXPECT_THROW(await(ShareService().share(file)), InvalidOperationError);
    qputenv("PATH", "/nowhere"); // the command does not exist
    EXPECT_THROW(await(ShareService().share(file)), InvalidOperationError);
}

#include "ShareTest.moc"
