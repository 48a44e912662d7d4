#include <framework/UIThread.h>
#include <gtest/gtest.h>
#include <QApplication>
#include <QTemporaryDir>

// The sound library, which Qt loads along with the camera, never frees what it opened.
extern "C" const char* __lsan_default_suppressions() // NOLINT(bugprone-reserved-identifier)
{
    return "leak:libpulse\n";
}

// The main function of every test program: an application object exists, nothing needs a display, and the user's own
// folders are out of reach.
int main(int argc, char** argv)
{
    const QTemporaryDir home;
    for (const char* folder :
        {"XDG_DATA_HOME", "XDG_CONFIG_HOME", "XDG_CACHE_HOME", "XDG_STATE_HOME", "XDG_RUNTIME_DIR"})
        qputenv(folder, home.path().toUtf8());
    qputenv("QT_QPA_PLATFORM", "offscreen");
    qputenv("QT_QUICK_BACKEND", "software");
    QApplication application(argc, argv);
    UIThread::initialize();
    testing::InitGoogleTest(&argc, argv);
    return RUN_ALL_TESTS();
}
