#include <framework/UIThread.h>
#include <gtest/gtest.h>
#include <QApplication>
#include <QOpenGLContext>
#include <QTemporaryDir>
#include <support/Await.h>

// Suppresses known leaks: PulseAudio, which Qt loads together with the camera, never frees its allocations. Qt 6.8 does
// not free its D-Bus requests to the desktop, if there is a display.
extern "C" const char* __lsan_default_suppressions()
{
    return "leak:libpulse\nleak:libdbus\nleak:QGenericUnixServices\n";
}

// Waits after each test until its background work has ended, such as rendering a page that is no longer needed.
// Otherwise, this work would disturb the next test, or still use a document when the program ends.
class WorkEnds : public testing::EmptyTestEventListener {
    void OnTestEnd(const testing::TestInfo&) override
    {
        if (!waitForWork())
            ADD_FAILURE() << "The test has started work that does not end.";
    }
};

// Main function of all test programs. Creates the application object. Needs no display (except with BY_OPENGL, see
// `add_opengl_test`), and cannot access the user's own folders and printers.
int main(int argc, char** argv)
{
    const QTemporaryDir home;
    for (const char* folder :
        {"XDG_DATA_HOME", "XDG_CONFIG_HOME", "XDG_CACHE_HOME", "XDG_STATE_HOME", "XDG_RUNTIME_DIR"})
        qputenv(folder, home.path().toUtf8());
    qputenv("CUPS_SERVER", "/nowhere");
    const bool isByOpenGL = qEnvironmentVariableIsSet("BY_OPENGL");
    qputenv("QT_QPA_PLATFORM", isByOpenGL ? "xcb" : "offscreen");
    qputenv("QT_QUICK_BACKEND", isByOpenGL ? "rhi" : "software");
    QApplication application(argc, argv);
    if (isByOpenGL && !QOpenGLContext().create()) {
        std::puts("SKIPPED: nothing here draws by OpenGL. Is Mesa missing?");
        return EXIT_SUCCESS;
    }
    UIThread::initialize();
    testing::InitGoogleTest(&argc, argv);
    testing::UnitTest::GetInstance()->listeners().Append(new WorkEnds);
    return RUN_ALL_TESTS();
}
