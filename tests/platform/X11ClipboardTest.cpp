#include <gtest/gtest.h>
#include <platform/X11Clipboard.h>
#include <QClipboard>
#include <QGuiApplication>
#include <QMimeData>
#include <QProcess>
#include <QStandardPaths>
#include <support/Await.h>

namespace {

// Runs this test again in a process that has a display.
int runOnDisplay()
{
    QProcess display;
    display.start("Xvfb", {"-displayfd", "1"});
    display.waitForReadyRead();
    auto environment = QProcessEnvironment::systemEnvironment();
    environment.insert("DISPLAY", u':' + QString::fromLatin1(display.readLine().trimmed()));
    QProcess process;
    process.setProcessEnvironment(environment);
    process.setProcessChannelMode(QProcess::ForwardedChannels);
    process.start(QCoreApplication::applicationFilePath(), {"-platform", "xcb", "--gtest_filter=X11Clipboard.*"});
    process.waitForFinished(-1);
    display.terminate();
    display.waitForFinished();
    return process.exitCode();
}

Task<QByteArray> read(QByteArray mimeType)
{
    co_await toPool();
    co_return readX11Clipboard(mimeType);
}

} // namespace

// Both sides are in this process: Qt gives what was copied while the event loop runs.
TEST(X11Clipboard, readsWhatAnotherProgramHasCopiedHoweverLarge)
{
    if (QGuiApplication::platformName() != u"xcb") {
        if (QStandardPaths::findExecutable("Xvfb").isEmpty())
            GTEST_SKIP() << "There is no display here.";
        EXPECT_EQ(runOnDisplay(), 0);
        return;
    }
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
