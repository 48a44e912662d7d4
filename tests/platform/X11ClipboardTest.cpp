#include <gtest/gtest.h>
#include <platform/ClipboardService.h>
#include <platform/X11Clipboard.h>
#include <QClipboard>
#include <QGuiApplication>
#include <QMimeData>
#include <QProcess>
#include <QStandardPaths>
#include <support/Await.h>
#include <xcb/xcb.h>

namespace {

// Whether this process has an X11 display. If not, runs the test again in a process that has one.
bool hasDisplay()
{
    if (QGuiApplication::platformName() == u"xcb")
        return true;
    if (QStandardPaths::findExecutable("Xvfb").isEmpty()) {
        [] { GTEST_SKIP() << "There is no display here."; }();
        return false;
    }
    QProcess display;
    display.start("Xvfb", {"-displayfd", "1"});
    display.waitForReadyRead();
    auto environment = QProcessEnvironment::systemEnvironment();
    environment.insert("DISPLAY", u':' + QString::fromLatin1(display.readLine().trimmed()));
    const auto* const test = testing::UnitTest::GetInstance()->current_test_info()->name();
    QProcess process;
    process.setProcessEnvironment(environment);
    process.setProcessChannelMode(QProcess::ForwardedChannels);
    process.start(
        QCoreApplication::applicationFilePath(), {"-platform", "xcb", QString("--gtest_filter=X11Clipboard.") + test});
    process.waitForFinished(-1);
    display.terminate();
    display.waitForFinished();
    EXPECT_EQ(process.exitCode(), 0);
    return false;
}

Task<QByteArray> read(QByteArray mimeType)
{
    co_await toPool();
    co_return readX11Clipboard(mimeType);
}

// Owns the clipboard, but does not respond to a request until the test calls `refuse`.
class SlowProgram {
public:
    SlowProgram()
    {
        const auto root = xcb_setup_roots_iterator(xcb_get_setup(_connection)).data->root;
        const auto window = xcb_generate_id(_connection);
        xcb_create_window(
            _connection, 0, window, root, 0, 0, 1, 1, 0, XCB_WINDOW_CLASS_INPUT_ONLY, XCB_COPY_FROM_PARENT, 0, nullptr);
        auto* const clipboard =
            xcb_intern_atom_reply(_connection, xcb_intern_atom(_connection, 0, 9, "CLIPBOARD"), nullptr);
        xcb_set_selection_owner(_connection, window, clipboard->atom, XCB_CURRENT_TIME);
        xcb_flush(_connection);
        std::free(clipboard);
    }
    ~SlowProgram() { xcb_disconnect(_connection); }

    void refuse()
    {
        auto* const event = xcb_wait_for_event(_connection);
        const auto& request = *reinterpret_cast<xcb_selection_request_event_t*>(event);
        xcb_selection_notify_event_t answer{};
        answer.response_type = XCB_SELECTION_NOTIFY;
        answer.requestor = request.requestor;
        answer.selection = request.selection;
        answer.target = request.target;
        xcb_send_event(_connection, 0, request.requestor, 0, reinterpret_cast<const char*>(&answer));
        xcb_flush(_connection);
        std::free(event);
    }

private:
    xcb_connection_t* const _connection = xcb_connect(nullptr, nullptr);
};

} // namespace

// Both programs are simulated in this process: Qt provides the copied data while the event loop runs.
TEST(X11Clipboard, largeClipboardContentIsReadCompletely)
{
    if (!hasDisplay())
        return;
    for (const int size : {3, 40'000'001}) {
        QByteArray picture(size, 'a');
        picture[size / 2] = 'b';
        auto* const copied = new QMimeData;
        copied->setData("image/png", picture);
        QGuiApplication::clipboard()->setMimeData(copied);
        EXPECT_TRUE(await(read("image/png")) == picture) << size;
        EXPECT_EQ(await(read("image/jpeg")).size(), 0);
    }
}

TEST(X11Clipboard, unresponsiveProgramDoesNotBlockTheUiThread)
{
    if (!hasDisplay())
        return;
    SlowProgram program;
    ASSERT_TRUE(waitUntil([] { return !QGuiApplication::clipboard()->ownsClipboard(); }));
    ClipboardService service;
    const auto text = service.tryGetText();
    EXPECT_FALSE(text.isDone());
    program.refuse();
    EXPECT_FALSE(await(text).has_value());
}
