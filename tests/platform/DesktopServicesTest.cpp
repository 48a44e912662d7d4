#include <framework/ModalService.h>
#include <gtest/gtest.h>
#include <platform/DialogService.h>
#include <platform/NetworkTimeService.h>
#include <platform/SystemService.h>
#include <QAbstractButton>
#include <QApplication>
#include <QMessageBox>
#include <QUdpSocket>
#include <support/Await.h>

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
    ASSERT_TRUE(waitUntil([&] { return shownBox() && shownBox()->text() == title; }));
    for (auto* button : shownBox()->buttons())
        if (button->text() == label)
            return button->click();
    FAIL() << "no such button";
}

} // namespace

TEST(DialogService, showsOneDialogAfterTheOtherAndAnswersEachCaller)
{
    DialogService first;
    DialogService second;
    const std::vector options{std::make_shared<DialogOption>("Same"), std::make_shared<DialogOption>("Same"),
        std::make_shared<DialogOption>("Other")};
    const auto overwrite = first.confirm("A", "<b>text</b>", "Yes", "No & never");
    const auto choice = second.send("B", "", options);
    click("A", "No && never");
    EXPECT_FALSE(await(overwrite));
    click("B", "Other");
    EXPECT_EQ(await(choice), options[2]);
}

TEST(DialogService, escapeTakesTheLastAnswer)
{
    DialogService service;
    const auto save = service.confirm("Save Changes?", "", "Save", "Discard", "Cancel");
    ASSERT_TRUE(waitUntil([] { return shownBox(); }));
    shownBox()->reject();
    EXPECT_EQ(await(save), std::nullopt);
}

TEST(SystemService, findsTheFieldThatNamesTheModel)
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

TEST(SystemService, opensNothingButWebAndMailAddresses)
{
    SystemService service({});
    for (const auto* address : {"file:///etc/passwd", "appstream:x", "javascript:alert(1)", "relative"})
        EXPECT_THROW(await(service.navigateToUri(QUrl(address))), ArgumentError) << address;
}

TEST(NetworkTimeService, readsTheServersTimeAndPassesOverOtherPackets)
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
        reply[0] = 0x1B; // not from a server
        server.writeDatagram(reply, sender, port);
        reply[0] = 0x1C;
        reply.replace(40, 8, QByteArray::fromHex("E1B65F8080000000"));
        server.writeDatagram(reply, sender, port);
    });
    NetworkTimeService service("127.0.0.1", server.localPort());
    EXPECT_EQ(await(service.getCurrentTime()), QDateTime(QDate(2020, 1, 1), QTime(0, 0, 0, 500), Qt::UTC));
}
