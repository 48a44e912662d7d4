#include <framework/UIThread.h>
#include <gtest/gtest.h>
#include <QApplication>
#include <QOpenGLContext>
#include <QTemporaryDir>
#include <support/Await.h>

// The sound library, which Qt loads along with the camera, never frees what it opened. Nor does Qt 6.8 free what it
// asked the desktop, where there is a display.
extern "C" const char* __lsan_default_suppressions()
{
    return "leak:libpulse\nleak:libdbus\nleak:QGenericUnixServices\n";
}

// Lets end what a test has left behind, such as the drawing of a page that nobody wants any more: the next test would
// find it at work, and the end of the program would cut it off, with a whole document in its hands.
class WorkEnds : public testing::EmptyTestEventListener {
    void OnTestEnd(const testing::TestInfo&) override
    {
        if (!waitForWork())
            ADD_FAILURE() << "The test has started work that does not end.";
    }
};

// The main function of every test program: an application object exists, nothing needs a display (but with BY_OPENGL,
// see `also_by_opengl`), and the user's own folders and printers are out of reach.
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
