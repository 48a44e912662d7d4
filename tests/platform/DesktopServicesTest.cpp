#include "NotificationServer.h"

#include <framework/ModalService.h>
#include <gtest/gtest.h>
#include <platform/ClipboardService.h>
#include <platform/DialogService.h>
#include <platform/NetworkTimeService.h>
#include <platform/SystemService.h>
#include <platform/TileService.h>
#include <platform/ToastService.h>
#include <QAbstractButton>
#include <QApplication>
#include <QClipboard>
#include <QDesktopServices>
#include <QDir>
#include <QMessageBox>
#include <QMimeData>
#include <QPushButton>
#include <QStandardPaths>
#include <QTemporaryDir>
#include <QUdpSocket>
#include <support/Await.h>
#include <support/Photo.h>

class MailProgram : public QObject {
    Q_OBJECT

public:
    QUrl opened;
    Q_SLOT void open(const QUrl& address) { opened = address; }
};

namespace {

QMessageBox* shownBox()
{
    QMessageBox* shown = nullptr;
    for (auto* widget : QApplication::topLevelWidgets())
        if (auto* box = qobject_cast<QMessageBox*>(widget); box && box->isVisible()) {
            EXPECT_FALSE(shown) << "two dialogs at once";
            shown = box;
        }
    return shown;
}

void click(const QString& title, const QString& label)
{
    ASSERT_TRUE(waitUntil([&] { return shownBox() && shownBox()->text() == "<b>" + title + "</b>"; }));
    for (auto* button : shownBox()->buttons())
        if (button->text() == label)
            return button->click();
    FAIL() << "no such button";
}

} // namespace

TEST(DialogService, messageBoxesAreShownOneAtATime)
{
    DialogService first;
    DialogService second;
    const std::vector options{std::make_shared<DialogOption>("Same"), std::make_shared<DialogOption>("Same"),
        std::make_shared<DialogOption>("Other")};
    const auto overwrite = first.confirm("A", "<b>text</b>", "Yes", "No & never", Enter::Accepts);
    const auto choice = second.send("B", "", options);
    click("A", "No && never");
    EXPECT_FALSE(await(overwrite));
    click("B", "Other");
    EXPECT_EQ(await(choice), options[2]);
    // Some callers have already escaped their labels.
    const auto isAccepted = first.confirm("C", "", "Yes && always", "No", Enter::Accepts);
    click("C", "Yes && always");
    EXPECT_TRUE(await(isAccepted));
}

TEST(DialogService, enterAndEscapeChooseTheSafeAnswer)
{
    DialogService service;
    const auto save = service.confirm("Save Changes?", "", "Save", "Discard", "Cancel", Enter::Accepts);
    ASSERT_TRUE(waitUntil([] { return shownBox(); }));
    shownBox()->reject();
    EXPECT_EQ(await(save), std::nullopt);

    const auto remove = service.confirm("Delete?", "", "Yes", "No", Enter::Rejects);
    ASSERT_TRUE(waitUntil([] { return shownBox(); }));
    shownBox()->defaultButton()->click(); // the button that Enter presses
    EXPECT_FALSE(await(remove));
}

TEST(SystemService, deviceModelIsTheFirstMeaningfulFirmwareField)
{
    const struct {
        SystemService::DeviceNames names;
        const char* model;
    } cases[] = {
        {{"", " Tablet 4 ", "", "", ""}, "Tablet 4"},
        {{"", "Surface", "Surface_Pro_4", "", ""}, "Surface Pro 4"},
        {{"", "surface", "", "Surface", "4"}, "Surface 4"},
        {{"", "surface", "", "", "none"}, "Surface"},
        {{"", "", "", "", "X-9"}, "X-9"},
        {{"", "", "", "", ""}, "(Unknown)"},
    };
    for (const auto& [names, model] : cases)
        EXPECT_EQ(SystemService(names).deviceModel(), model);
}

TEST(SystemService, onlyWebAndEmailAddressesAreOpened)
{
    SystemService service({});
    for (const auto* address : {"file:///etc/passwd", "appstream:x", "javascript:alert(1)", "relative"})
        EXPECT_THROW(await(service.navigateToUri(QUrl(address))), ArgumentError) << address;
}

TEST(SystemService, mailtoLinkCannotAttachFiles)
{
    MailProgram mail;
    QDesktopServices::setUrlHandler("mailto", &mail, "open");
    await(SystemService({}).navigateToUri(
        QUrl("mailto:ann@example.org?subject=A%26B&attach=/etc/passwd&%41ttachment=/etc/passwd&body=Hello")));
    QDesktopServices::unsetUrlHandler("mailto");
    EXPECT_EQ(mail.opened, QUrl("mailto:ann@example.org?subject=A%26B&body=Hello"));
}

TEST(NetworkTimeService, packetsThatAreNotServerResponsesAreIgnored)
{
    QUdpSocket server;
    ASSERT_TRUE(server.bind(QHostAddress::LocalHost));
    QObject::connect(&server, &QUdpSocket::readyRead, &server, [&] {
        QByteArray request(48, '\0');
        QHostAddress sender;
        quint16 port = 0;
        server.readDatagram(request.data(), request.size(), &sender, &port);
        EXPECT_EQ(request[0], 0x1B);
        QByteArray reply(48, '\0');
        reply[0] = 0x1B; // mode "client", so this is not a response of a server
        server.writeDatagram(reply, sender, port);
        reply[0] = 0x1C;
        reply.replace(40, 8, QByteArray::fromHex("E1B65F8080000000"));
        server.writeDatagram(reply, sender, port);
    });
    NetworkTimeService service("127.0.0.1", server.localPort());
    EXPECT_EQ(await(service.getCurrentTime()), QDateTime(QDate(2020, 1, 1), QTime(0, 0, 0, 500), Qt::UTC));
}

TEST(ToastService, toastXmlContainsTheEscapedTextsAndOptions)
{
    const auto image = QStringLiteral(R"(<image id="1" src="logo.png" alt="Quillmark"/>)");
    EXPECT_EQ(ToastService::createContent("logo.png", std::nullopt, "It's <here>", true, true),
        R"(<toast><visual version="1"><binding template="ToastImageAndText01">)" + image
            + R"(<text id="1">It&apos;s &lt;here&gt;</text></binding></visual><audio silent="true"/></toast>)");
    EXPECT_EQ(ToastService::createContent("logo.png", " ", "B", false, false),
        R"(<toast duration="long"><visual version="1"><binding template="ToastImageAndText02">)" + image
            + R"(<text id="2">B</text></binding></visual></toast>)");
}

TEST(ToastService, toastActionRunsOnceAndMissingServerShowsTheFallback)
{
    NotificationServer server;
    if (!SessionBus::isReached("org.freedesktop.Notifications"))
        GTEST_SKIP() << "An earlier test has connected this process to another bus: run this one alone.";
    QString fallbackText;
    const auto alert = [&](const QString& title, const QString& message) { fallbackText = title + '|' + message; };
    ToastService toasts("logo.png", alert);
    int opened = 0;
    toasts.create("Saved", "a < b", true, true, [&] { ++opened; });
    EXPECT_FALSE(isAnythingPostedToUi()); // a program that is about to exit would not process a posted call
    ASSERT_TRUE(waitUntil([&] { return !server.shown.isEmpty(); }));
    EXPECT_EQ(server.shown.front(), "Saved|a &lt; b|default|silent");
    // The reply with the ID of the notification may not have been received yet.
    ASSERT_TRUE(waitUntil([&] {
        Q_EMIT server.ActionInvoked(1, "default");
        return opened > 0;
    }));
    Q_EMIT server.ActionInvoked(1, "default");
    toasts.create("Next", true, false, {});
    ASSERT_TRUE(waitUntil([&] { return server.shown.size() == 2; }));
    EXPECT_EQ(server.shown.back(), "Next|||");
    EXPECT_EQ(opened, 1);
    EXPECT_EQ(fallbackText, "");

    server.leave();
    toasts.create("The stroke was not kept.", true, true, {});
    EXPECT_TRUE(waitUntil([&] { return fallbackText == "Quillmark|The stroke was not kept."; }));
}

TEST(TileService, launcherOfADocumentContainsItsToken)
{
    TileService tiles;
    std::vector<Dimensions> asked;
    const ITileService::CreateThumbnail thumbnail = [&](QString, Dimensions size) -> Task<QUrl> {
        asked.push_back(size);
        co_return QUrl::fromLocalFile("/pictures/a b.png");
    };
    const QString id = R"(to"ken$ %1)";
    EXPECT_FALSE(await(tiles.updateIfExists(id, "A", thumbnail)));
    EXPECT_TRUE(asked.empty());
    EXPECT_TRUE(await(tiles.createOrUpdate(id, "A&B\nC", thumbnail)));
    EXPECT_EQ(asked.size(), 4u);
    EXPECT_TRUE(await(tiles.exists(id)));
    EXPECT_FALSE(await(tiles.exists(id.toUpper())));

    const QDir folder(QStandardPaths::writableLocation(QStandardPaths::ApplicationsLocation));
    QFile launcher(folder.filePath(folder.entryList({"quillmark-tile-*"}).value(0)));
    ASSERT_TRUE(launcher.open(QIODevice::ReadOnly));
    const auto lines = QString::fromUtf8(launcher.readAll()).split('\n');
    EXPECT_TRUE(lines.contains("Name=A&B\\nC"));
    EXPECT_TRUE(lines.contains("Icon=/pictures/a b.png"));
    EXPECT_TRUE(lines.filter("Exec=").value(0).endsWith(R"(--tile "to\\"ken\\$ %%1")"))
        << lines.filter("Exec=").value(0).toStdString();
    EXPECT_TRUE(await(tiles.remove(id)) && await(tiles.remove(id)));
    EXPECT_FALSE(await(tiles.exists(id)));
}

TEST(ClipboardService, textImagesAndImageFilesAreReadFromTheClipboard)
{
    ClipboardService service;
    service.addText("ink");
    EXPECT_EQ(await(service.tryGetText()), "ink");
    EXPECT_FALSE(await(service.tryGetBitmap(ImageFormat::Png)));

    const QTemporaryDir folder;
    QList<QUrl> urls{QUrl::fromLocalFile(folder.path()), QUrl("https://example.org/a.png")};
    for (const auto* name : {"a.png", "c.pdf", "d.heic", "b.JPG"}) {
        QFile file(folder.filePath(name));
        ASSERT_TRUE(file.open(QIODevice::WriteOnly));
        urls.push_back(QUrl::fromLocalFile(file.fileName()));
    }
    auto* files = new QMimeData;
    files->setUrls(urls);
    files->setText(folder.filePath("a.png")); // file managers also set the paths as text
    QGuiApplication::clipboard()->setMimeData(files);
    const auto images = await(service.tryGetImages());
    ASSERT_EQ(images.size(), 3u);
    EXPECT_EQ(images.back()->name(), "b.JPG"); // upper-case extension, as written by cameras
    EXPECT_FALSE(await(service.tryGetText())); // paths of copied files are not returned as text

    auto* const drawing = new QMimeData;
    drawing->setData("image/svg+xml", "<svg/>");
    drawing->setData("image/png", "its picture");
    drawing->setText("<svg/>");
    QGuiApplication::clipboard()->setMimeData(drawing);
    EXPECT_FALSE(await(service.tryGetText()));

    QImage picture(3, 2, QImage::Format_RGB32);
    picture.fill(Qt::red);
    QGuiApplication::clipboard()->setImage(picture);
    const auto encoded = await(service.tryGetBitmap(ImageFormat::Png));
    ASSERT_TRUE(encoded);
    EXPECT_EQ(encoded->width, 3u);
    const QByteArray png = encoded->stream->readAll();
    EXPECT_EQ(QImage::fromData(png).pixel(2, 1), QColor(Qt::red).rgb());

    auto* const encodedOnly = new QMimeData; // other programs provide the encoded image
    encodedOnly->setData("image/png", png);
    QGuiApplication::clipboard()->setMimeData(encodedOnly);
    const auto taken = await(service.tryGetBitmap(ImageFormat::Png));
    ASSERT_TRUE(taken);
    EXPECT_EQ(taken->height, 2u);
    EXPECT_EQ(taken->stream->readAll(), png);

    auto* const rotated = new QMimeData;
    rotated->setData("image/jpeg", rotatedPhoto(picture));
    QGuiApplication::clipboard()->setMimeData(rotated);
    EXPECT_EQ(await(service.tryGetBitmap(ImageFormat::Png))->width, 2u);

    service.clear();
    // Otherwise, a clipboard manager would restore the old content.
    EXPECT_FALSE(QGuiApplication::clipboard()->mimeData()->formats().isEmpty());
    EXPECT_FALSE(await(service.tryGetText()));
    EXPECT_FALSE(await(service.tryGetBitmap(ImageFormat::Png)));
}

#include "DesktopServicesTest.moc"
