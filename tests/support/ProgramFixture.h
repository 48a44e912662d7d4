#pragma once

#include <context/AppContext.h>
#include <gtest/gtest.h>
#include <pdf/PdfService.h>
#include <platform/CryptoService.h>
#include <platform/FileService.h>
#include <platform/SystemService.h>
#include <platform/TileService.h>
#include <services/IDialogService.h>
#include <services/IToastService.h>
#include <support/Await.h>
#include <support/Canvas.h>
#include <support/FakeUserActivity.h>
#include <support/ScriptedAnswers.h>

#include <QCoreApplication>
#include <QFile>
#include <QProcess>
#include <QTemporaryDir>

// Records the notifications that the user is shown.
class FakeToastService : public IToastService {
public:
    std::vector<QString> shown;
    std::function<void()> activate; // action of the last notification

    void create(QString message, bool isShortDuration, bool isSilent, std::function<void()> onActivated) override
    {
        create({}, message, isShortDuration, isSilent, onActivated);
    }
    void create(
        QString title, QString message, bool isShortDuration, bool isSilent, std::function<void()> onActivated) override
    {
        activate = onActivated;
        shown.push_back(
            title + '|' + message + (isShortDuration ? "|short" : "|long") + (isSilent ? "|silent" : "|loud"));
    }
};

class ScriptedDialogs : public ScriptedAnswers, public IDialogService {
public:
    Task<> reading = completedTask(); // notices, and questions with a Cancel button, stay open until this is done

    Task<> send(QString title, QString message) override { return send(title, message, QString()); }
    Task<> send(QString title, QString message, QString dismissLabel) override
    {
        shown.push_back(title + u'|' + message + u'|' + dismissLabel);
        return reading;
    }
    Task<std::shared_ptr<DialogOption>> send(QString, QString, std::vector<std::shared_ptr<DialogOption>>) override
    {
        throw InvalidOperationError("No test needs this.");
    }
    Task<bool> confirm(QString title, QString message, QString acceptLabel, QString rejectLabel, Enter) override
    {
        co_return answer({title, message, acceptLabel, rejectLabel}).value_or(false);
    }
    Task<std::optional<bool>> confirm(
        QString title, QString message, QString acceptLabel, QString rejectLabel, QString cancelLabel, Enter) override
    {
        co_await reading;
        co_return answer({title, message, acceptLabel, rejectLabel, cancelLabel});
    }
};

// Records the usage reports, one line for each call.
class FakeAnalyticsService : public DebugAnalyticsService {
public:
    FakeAnalyticsService() : DebugAnalyticsService(false) { }

    std::vector<QString> calls;
    int refusedDimension = 0;

    void startSession(const QString&) override { calls.push_back("start"); }
    void setDimension(int index, const QString& value) override
    {
        if (index == refusedDimension)
            throw InvalidOperationError("This device does not say what it is.");
        calls.push_back(QString::number(index) + '=' + value);
    }
    void trackEvent(const QString& category, const QString& action, const QString& label) override
    {
        calls.push_back(category + '|' + action + '|' + label);
    }
    Task<> flush() override
    {
        calls.push_back("flush");
        return completedTask();
    }
};

// Computer with a pen, unless a test changes that.
class TestSystem : public SystemService {
public:
    TestSystem() : SystemService({"Maker", "Tablet", "", "", ""}) { }

    bool isPenThere = true;
    bool isTouchThere = false;

    bool hasPen() const override { return isPenThere; }
    bool hasTouch() const override { return isTouchThere; }
};

// Runs the whole program without its window, with separate data folders for each test.
class ProgramTest : public testing::Test {
protected:
    ProgramTest()
    {
        installCanvas();
        for (const char* folder : {"XDG_DATA_HOME", "XDG_CONFIG_HOME", "XDG_CACHE_HOME", "XDG_STATE_HOME"})
            qputenv(folder, (_folder + u'/' + folder).toUtf8());
        QCoreApplication::setApplicationVersion("5.2.14.0");
    }
    ~ProgramTest() override { stop(); }

    AppContextSettings services() const
    {
        AppContextSettings services;
        services.fileService = makeShared<FileService>();
        services.pdfService = std::make_shared<PdfService>();
        services.systemService = system;
        services.cryptoService = std::make_shared<CryptoService>();
        services.toastService = toasts;
        services.dialogServiceFactory = [dialogs = dialogs] { return dialogs; };
        services.tileServiceFactory = [] { return std::make_shared<TileService>(); };
        services.analyticsService = analytics;
        services.userActivity = userActivity;
        return services;
    }

    AppContext& start(AppContextSettings services)
    {
        stop();
        _context = await(AppContext::create(std::move(services)));
        return *_context;
    }
    AppContext& start() { return start(services()); }
    void stop()
    {
        if (_context)
            await(_context->suspend());
        _context.reset();
    }

    AppContext& context() { return *_context; }

    // Returns the path of a file of the program. "data/…" contains data of this device, "config/…" the settings
    // (XDG_CONFIG_HOME), and "cache/…" temporary files.
    QString path(const QString& name) const
    {
        const QString folder = name.section('/', 0, 0).toUpper();
        return _folder + "/XDG_" + folder + "_HOME/quillmark/" + name.section('/', 1);
    }
    QByteArray read(const QString& name) const
    {
        QFile file(path(name));
        return file.open(QIODevice::ReadOnly) ? file.readAll() : QByteArray("no such file");
    }
    void write(const QString& name, const QByteArray& content) const
    {
        QDir().mkpath(QFileInfo(path(name)).path());
        QFile file(path(name));
        ASSERT_TRUE(file.open(QIODevice::WriteOnly));
        file.write(content);
    }

    // Runs the current test again in a second process with the same folders. Returns how that process ended.
    QProcess::ExitStatus runAgain() const
    {
        auto environment = QProcessEnvironment::systemEnvironment();
        environment.insert(sharedFolder, _folder);
        // Files that a killed process leaves behind are removed with the folder of this test.
        environment.insert("TMPDIR", _folder);
        QProcess process;
        process.setProcessEnvironment(environment);
        process.setProcessChannelMode(QProcess::ForwardedChannels);
        const auto& test = *testing::UnitTest::GetInstance()->current_test_info();
        process.start(QCoreApplication::applicationFilePath(),
            {QStringLiteral("--gtest_filter=%1.%2").arg(test.test_suite_name(), test.name())});
        process.waitForFinished(-1);
        return process.exitStatus();
    }
    static bool isSecondProcess() { return qEnvironmentVariableIsSet(sharedFolder); }

    const std::shared_ptr<TestSystem> system = std::make_shared<TestSystem>();
    const std::shared_ptr<ScriptedDialogs> dialogs = std::make_shared<ScriptedDialogs>();
    const std::shared_ptr<FakeToastService> toasts = std::make_shared<FakeToastService>();
    const std::shared_ptr<FakeAnalyticsService> analytics = std::make_shared<FakeAnalyticsService>();
    const std::shared_ptr<FakeUserActivity> userActivity = std::make_shared<FakeUserActivity>();

private:
    static constexpr auto sharedFolder = "QUILLMARK_TEST_FOLDER";

    const QTemporaryDir _home;
    const QString _folder = qEnvironmentVariable(sharedFolder, _home.path());
    std::shared_ptr<AppContext> _context;
};
