#include "../viewer/ShownDocument.h"

#include <benchmark/benchmark.h>
#include <csignal>
#include <QProcess>
#include <QThread>
#include <sys/prctl.h>

// Measures how long the program takes until it displays a page. The program runs as a separate process on a virtual
// screen, and the benchmark watches the pixels of that screen. If the environment variable QUILLMARK_DOCUMENT is set,
// the program opens that file instead of generated pages.

using namespace std::chrono_literals;

namespace {

using Clock = std::chrono::steady_clock;

constexpr QSize screenSize(1200, 900);
constexpr QRect middleOfPage(400, 150, 400, 500); // not covered by controls

// X server without a physical screen (Xvfb). Its frame buffer is a file.
class Screen {
public:
    Screen()
    {
        const auto size = QStringLiteral("%1x%2x24").arg(screenSize.width()).arg(screenSize.height());
        _server.start("Xvfb",
            {"-displayfd", "1", "-screen", "0", size, "-nolisten", "tcp", "-terminate", "-fbdir", _folder.path()});
        if (!_server.waitForReadyRead())
            qFatal("Xvfb does not start.");
        environment.insert("DISPLAY", ':' + _server.readLine().trimmed());
        environment.insert("QT_QPA_PLATFORM", "xcb");
        _keyboard.setProcessEnvironment(environment);
        // xdotool stays connected until the end, because Xvfb exits when its last client disconnects (-terminate).
        _keyboard.start("xdotool", {"-"});
        _file.setFileName(_folder.filePath("Xvfb_screen0"));
        _file.open(QIODevice::ReadOnly);
        // Maps only the pixels, which are at the end of the file, after a header.
        const qint64 length = qint64(4) * screenSize.width() * screenSize.height();
        _picture = QImage(
            _file.map(_file.size() - length, length), screenSize.width(), screenSize.height(), QImage::Format_RGB32);
    }
    ~Screen()
    {
        _keyboard.closeWriteChannel();
        _keyboard.waitForFinished();
        _server.waitForFinished();
    }

    // Calls `change`, and returns the seconds from then until the last resulting change of the displayed page.
    template <class F> double secondsUntilStable(F change)
    {
        QImage shown = _picture.copy(middleOfPage);
        const auto begin = Clock::now();
        auto lastChange = begin;
        change();
        while (lastChange == begin || Clock::now() < lastChange + 500ms) {
            QThread::msleep(1);
            if (Clock::now() > begin + 30s)
                qFatal("The page does not change.");
            const QImage now = _picture.copy(middleOfPage);
            if (now == shown)
                continue;
            shown = now;
            lastChange = Clock::now();
        }
        return std::chrono::duration<double>(lastChange - begin).count();
    }
    // Executes a command of xdotool.
    void command(const QByteArray& text)
    {
        _keyboard.write(text + '\n');
        _keyboard.waitForBytesWritten();
    }

    QProcessEnvironment environment = QProcessEnvironment::systemEnvironment(); // for processes that use this screen

private:
    const QTemporaryDir _folder;
    QProcess _server;
    QProcess _keyboard;
    QFile _file;
    QImage _picture;
};

Screen& screen()
{
    static Screen screen;
    return screen;
}

// Runs Quillmark as a separate process, with the settings of a user who has used it before.
class Program {
public:
    explicit Program(QString path = QUILLMARK_PROGRAM) : _path(std::move(path))
    {
        QDir(_home.path()).mkpath("data/quillmark");
        replaceFile(_home.filePath("data/quillmark/Settings.json"),
            R"({"QuillmarkPDFVersionLastUsed": ["text", ")" QUILLMARK_VERSION R"("],
                "QuillmarkPDFTimesLaunched": ["uint", 9], "QuillmarkPDFHasSeenWhatsNew": ["bool", true],
                "QuillmarkPDFShowTooManyDocumentsWarning": ["bool", false]})");
        auto environment = screen().environment;
        // Otherwise, an instance that is already running would open the files.
        environment.remove("DBUS_SESSION_BUS_ADDRESS");
        environment.insert("XDG_RUNTIME_DIR", _home.path());
        environment.insert("XDG_DATA_HOME", _home.filePath("data"));
        environment.insert("XDG_CONFIG_HOME", _home.filePath("config"));
        environment.insert("XDG_CACHE_HOME", _home.filePath("cache"));
        environment.insert("XDG_STATE_HOME", _home.filePath("state"));
        _process.setProcessEnvironment(environment);
        // Ends the program together with the benchmark.
        _process.setChildProcessModifier([] { ::prctl(PR_SET_PDEATHSIG, SIGTERM); });
    }
    ~Program() { end(); }

    // Returns the seconds until the page is displayed.
    double start(const QStringList& files = {})
    {
        return screen().secondsUntilStable([&] { _process.start(_path, files); });
    }
    void end() // the next start restores the tabs
    {
        _process.terminate();
        _process.waitForFinished();
    }
    // Includes a proportional part of the memory that is shared with other processes (PSS).
    double memoryInMb() const
    {
        std::ifstream file("/proc/" + std::to_string(_process.processId()) + "/smaps_rollup");
        for (std::string line; std::getline(file, line);)
            if (line.starts_with("Pss:"))
                return std::stod(line.substr(4)) / 1024;
        return 0;
    }

private:
    const QString _path;
    const QTemporaryDir _home;
    QProcess _process;
};

// Returns a page full of words, which differ for each number.
QByteArray textPage(quint32 number)
{
    QByteArray content = "BT /F 10 Tf 12 TL 50 740 Td\n";
    for (int line = 0; line < 57; ++line) {
        content += '(';
        for (int letter = 0; letter < 100; ++letter) {
            number = number * 1664525 + 1013904223;
            content += number >> 29 == 0 ? ' ' : char('a' + (number >> 8) % 26);
        }
        content += ") Tj T*\n";
    }
    return content + "ET\n";
}

class Files {
public:
    Files(int count, int pageCount)
    {
        const auto document = qEnvironmentVariable("QUILLMARK_DOCUMENT");
        for (int i = 0; i < count; ++i) {
            paths << _folder.filePath(QStringLiteral("%1.pdf").arg(i));
            QFile::copy(
                document.isEmpty() ? PagesFile(pageCount, textPage(quint32(i))).path() : document, paths.back());
        }
    }

    QStringList paths;

private:
    const QTemporaryDir _folder;
};

void bareWindow(benchmark::State& state)
{
    Program program(BARE_WINDOW);
    for (auto _ : state) {
        state.SetIterationTime(program.start());
        state.counters["MB"] = program.memoryInMb();
        program.end();
    }
}

// Start of the program with a document, as from a file manager.
void openDocument(benchmark::State& state)
{
    const Files files(1, 14);
    for (auto _ : state) {
        Program program;
        state.SetIterationTime(program.start(files.paths));
        state.counters["MB"] = program.memoryInMb();
    }
}

// Start of the program with the tabs of the last session.
void startWithTabs(benchmark::State& state)
{
    const Files files(int(state.range()), 14);
    Program program;
    program.start(files.paths);
    for (auto _ : state) {
        program.end();
        state.SetIterationTime(program.start());
        state.counters["MB"] = program.memoryInMb();
    }
}

// Switch between long documents that were displayed before.
void switchTab(benchmark::State& state)
{
    const Files files(20, 350);
    Program program;
    program.start(files.paths);
    screen().command("search --onlyvisible --class quillmark windowfocus");
    const auto showNext = [] {
        return screen().secondsUntilStable([] { screen().command("key --delay 0 ctrl+Tab"); });
    };
    for (int i = 0; i < files.paths.size(); ++i)
        showNext();
    for (auto _ : state)
        state.SetIterationTime(showNext());
    state.counters["MB"] = program.memoryInMb();
}

BENCHMARK(bareWindow)->UseManualTime()->Iterations(5)->Unit(benchmark::kMillisecond);
BENCHMARK(openDocument)->UseManualTime()->Iterations(5)->Unit(benchmark::kMillisecond);
BENCHMARK(startWithTabs)
    ->ArgName("tabs")
    ->Arg(1)
    ->Arg(20)
    ->UseManualTime()
    ->Iterations(5)
    ->Unit(benchmark::kMillisecond);
BENCHMARK(switchTab)->UseManualTime()->Iterations(10)->Unit(benchmark::kMillisecond);

} // namespace

int main(int argc, char** argv)
{
    QCoreApplication application(argc, argv);
    benchmark::Initialize(&argc, argv);
    benchmark::RunSpecifiedBenchmarks();
}
