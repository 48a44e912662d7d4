#include "../viewer/ShownDocument.h"

#include <benchmark/benchmark.h>
#include <framework/UIThread.h>
#include <platform/SingleInstance.h>
#include <QElapsedTimer>
#include <QGuiApplication>
#include <QProcess>

// The program as somebody starts it, beside a window of the bare toolkit. The toolkit tells of each frame that it
// makes: what is on the screen is complete with the last one before a pause.

namespace {

class StartedProgram {
public:
    StartedProgram(const QString& program, const QStringList& files)
    {
        auto environment = QProcessEnvironment::systemEnvironment();
        environment.insert("QT_LOGGING_RULES", "qt.scenegraph.time.renderloop=true");
        _process.setProcessEnvironment(environment);
        _timer.start();
        _process.start(program, files);
    }
    ~StartedProgram()
    {
        _process.terminate();
        _process.waitForFinished();
    }

    void measureFromNow() { _timer.restart(); }
    // Until the last frame, once there was one.
    double untilStill()
    {
        constexpr qint64 pauseMs = 600;
        constexpr qint64 longestMs = 20'000;
        qint64 last = 0;
        while (_timer.elapsed() < (last > 0 ? last + pauseMs : longestMs)) {
            QCoreApplication::processEvents(QEventLoop::AllEvents, 1);
            _process.waitForReadyRead(1);
            if (_process.readAllStandardError().contains("renderloop"))
                last = _timer.elapsed();
        }
        return double(last);
    }
    // Shared pages count in parts.
    double memoryInMb() const
    {
        std::ifstream file("/proc/" + std::to_string(_process.processId()) + "/smaps_rollup");
        for (std::string word; file >> word;)
            if (word == "Pss:") {
                double kilobytes = 0;
                file >> kilobytes;
                return kilobytes / 1024;
            }
        return 0;
    }

private:
    QProcess _process;
    QElapsedTimer _timer;
};

// Data folders of its own, for a user who is not asked about many documents.
class User {
public:
    User()
    {
        for (const char* name :
            {"XDG_DATA_HOME", "XDG_CONFIG_HOME", "XDG_CACHE_HOME", "XDG_STATE_HOME", "XDG_RUNTIME_DIR"}) {
            QDir().mkpath(_folder.filePath(name));
            QFile::setPermissions(_folder.filePath(name), QFile::ReadOwner | QFile::WriteOwner | QFile::ExeOwner);
            qputenv(name, _folder.filePath(name).toUtf8());
        }
        qunsetenv("DBUS_SESSION_BUS_ADDRESS");
        const QString settings = _folder.filePath("XDG_DATA_HOME/quillmark");
        QDir().mkpath(settings);
        replaceFile(settings + "/Settings.json", R"({"QuillmarkPDFShowTooManyDocumentsWarning": ["bool", false]})");
    }

    // Copies of a document of that many pages of text.
    QStringList documents(int count, int pages) const
    {
        QByteArray text = "BT /F 11 Tf 14 TL 72 720 Td ";
        for (int line = 0; line < 45; ++line)
            text += "(The plot behind the house is twelve metres long and eight metres wide, with sun from ten) ' ";
        const PagesFile file(pages, text + "ET");
        QStringList paths;
        for (int i = 0; i < count; ++i) {
            paths << _folder.filePath(QString::number(i) + ".pdf");
            QFile::copy(file.path(), paths.back());
        }
        return paths;
    }

private:
    const QTemporaryDir _folder;
};

void bareWindow(benchmark::State& state)
{
    for (auto _ : state) {
        StartedProgram program(BARE_WINDOW, {});
        state.SetIterationTime(program.untilStill() / 1000);
        state.counters["MB"] = program.memoryInMb();
    }
}

// A restart with that many tabs, of which one is shown.
void start(benchmark::State& state)
{
    const User user;
    const auto documents = user.documents(static_cast<int>(state.range(0)), 14);
    StartedProgram(PROGRAM, documents).untilStill();
    for (auto _ : state) {
        StartedProgram program(PROGRAM, {});
        state.SetIterationTime(program.untilStill() / 1000);
        state.counters["MB"] = program.memoryInMb();
    }
}

// To a document that is open already, again and again through 20 of 350 pages.
void tabSwitch(benchmark::State& state)
{
    const User user;
    const auto documents = user.documents(20, 350);
    StartedProgram program(PROGRAM, documents);
    program.untilStill();
    int next = 0;
    for (auto _ : state) {
        SingleInstance instance;
        if (instance.tryBecomeFirst())
            throw std::runtime_error("The program has ended.");
        program.measureFromNow();
        const auto request = instance.handOver({.files = {documents[next++ % documents.size()]}});
        state.SetIterationTime(program.untilStill() / 1000);
        await(request);
    }
    state.counters["MB"] = program.memoryInMb();
}

BENCHMARK(bareWindow)->UseManualTime()->Unit(benchmark::kMillisecond)->Iterations(5);
BENCHMARK(start)->Arg(1)->Arg(20)->UseManualTime()->Unit(benchmark::kMillisecond)->Iterations(5);
BENCHMARK(tabSwitch)->UseManualTime()->Unit(benchmark::kMillisecond)->Iterations(20);

} // namespace

int main(int argc, char** argv)
{
    const QGuiApplication application(argc, argv);
    UIThread::initialize();
    benchmark::Initialize(&argc, argv);
    benchmark::RunSpecifiedBenchmarks();
    return 0;
}
