#include <framework/Errors.h>
#include <framework/Failures.h>
#include <framework/Logger.h>
#include <framework/Observable.h>
#include <gtest/gtest.h>

#include <thread>

namespace {

struct Recorder : ILoggingService {
    explicit Recorder(SeverityLevel minimum = SeverityLevel::Verbose) : minimum(minimum) { }

    SeverityLevel minimumLevel() const override { return minimum; }
    void write(SeverityLevel level, const QString& message, const std::optional<LogProperties>& properties,
        const std::source_location& caller) override
    {
        lines.push_back(Logger::createMessage(level, message, properties, caller));
    }
    void write(const std::exception_ptr& failure, bool isHandled, const QString& otherInfo,
        const std::optional<LogProperties>& properties, const std::source_location& caller) override
    {
        lines.push_back(Logger::createMessage(failure, isHandled, otherInfo, properties, caller));
    }

    SeverityLevel minimum;
    std::vector<QString> lines;
};

struct BrokenService : Recorder {
    void write(SeverityLevel, const QString&, const std::optional<LogProperties>&, const std::source_location&) override
    {
        throw std::runtime_error("The log is full.");
    }
};

struct Attached {
    explicit Attached(std::shared_ptr<ILoggingService> s) : service(std::move(s)) { Logger::attach(service); }
    ~Attached() { Logger::detach(service); }
    std::shared_ptr<ILoggingService> service;
};

// Source locations of functions, methods and closures, whose names depend on the compiler.
struct Callers {
    static std::source_location method(std::vector<std::function<void()>>) { return std::source_location::current(); }
    static std::source_location closure()
    {
        return [] { return std::source_location::current(); }();
    }
    template <class T> static std::source_location generic(T) { return std::source_location::current(); }
};
std::source_location freeFunction()
{
    return std::source_location::current();
}

} // namespace

TEST(Logger, functionNameIsExtractedFromItsSignature)
{
    const std::pair<std::source_location, QString> cases[] = {
        {Callers::method({}), "method"},
        {Callers::closure(), "closure"},
        {Callers::generic(std::vector<int>{}), "generic"},
        {freeFunction(), "freeFunction"},
    };
    for (const auto& [caller, member] : cases)
        EXPECT_EQ(Logger::createMessage(SeverityLevel::Warning, "50 %1", {}, caller),
            QStringLiteral("Warning - LoggerTest.cpp - %1 - Line:%2 - ").arg(member).arg(caller.line()) + "50 %1");
}

TEST(Logger, appendsPropertiesInTheirOrder)
{
    const auto here = std::source_location::current();
    const auto line = [&](std::optional<LogProperties> properties) {
        return Logger::createMessage(SeverityLevel::Verbose, "m", properties, here).section("m", -1);
    };
    EXPECT_TRUE(line(LogProperties{{"b", "1"}, {"a", "2"}}).endsWith(" - b:1, a:2"));
    EXPECT_TRUE(line(LogProperties{}).endsWith(" - "));
}

TEST(Logger, failureIsLoggedWithItsTypeAndNestedException)
{
    std::exception_ptr failure;
    try {
        try {
            throw ArgumentError("No such page.", "page");
        } catch (...) {
            std::throw_with_nested(std::runtime_error("Cannot draw"));
        }
    } catch (...) {
        failure = std::current_exception();
    }
    const auto here = std::source_location::current();
    const auto handled = Logger::createMessage(failure, true, "x", {}, here);
    EXPECT_TRUE(handled.startsWith("Error - ")) << handled.toStdString();
    EXPECT_TRUE(handled.contains(" - x - "));
    EXPECT_TRUE(handled.contains("Cannot draw ---> ArgumentError: No such page. (page)")) << handled.toStdString();
    EXPECT_TRUE(Logger::createMessage(failure, false, {}, {}, here).startsWith("Critical - "));
}

TEST(Failures, internalErrorsAreNotShownToTheUser)
{
    const QString unexpected = "Something unexpected went wrong. Please try again.";
    const std::pair<std::exception_ptr, QString> cases[] = {
        {std::make_exception_ptr(AccessDeniedError("“a.pdf” is read-only.")), "“a.pdf” is read-only."},
        {std::make_exception_ptr(FormatError("This file is damaged.")), "This file is damaged."},
        {std::make_exception_ptr(InvalidOperationError("It has no pages.")), "It has no pages."},
        {std::make_exception_ptr(ObjectDisposedError("ContextDoc")), unexpected},
        {std::make_exception_ptr(MissingArgumentError("page")), unexpected},
        {std::make_exception_ptr(std::bad_alloc()), unexpected},
    };
    for (const auto& [failure, text] : cases)
        EXPECT_EQ(textForUser(failure), text);
}

TEST(Logger, stackFramesWithoutInformationAreRemoved)
{
    EXPECT_EQ(Logger::cleanExceptionMessage("Failed\n   at viewer.dll!<BaseAddress>+0x1f2E\n   at Page.Draw()\n"
                                            "--- End of stack trace from previous location where exception was "
                                            "thrown ---\n   at Page.Show()\n"),
        "Failed\n   at Page.Draw()\n   at Page.Show()");
}

TEST(Logger, failingServiceDoesNotAffectOthers)
{
    const auto recorder = std::make_shared<Recorder>();
    const Attached broken(std::make_shared<BrokenService>());
    const Attached working(recorder);

    Logger::write(SeverityLevel::Information, "still here");

    ASSERT_EQ(recorder->lines.size(), 1U);
    EXPECT_TRUE(recorder->lines[0].endsWith(" - still here"));
}

TEST(Logger, messageIsBuiltOnceAndOnlyIfAServiceRecordsIt)
{
    const auto verbose = std::make_shared<Recorder>();
    const auto another = std::make_shared<Recorder>();
    const auto errors = std::make_shared<Recorder>(SeverityLevel::Error);
    int built = 0;
    const auto message = [&] { return QString::number(++built); };
    {
        const Attached onlyErrors(errors);
        Logger::write(SeverityLevel::Information, message);
        EXPECT_EQ(built, 0);

        const Attached first(verbose);
        const Attached second(another);
        Logger::write(SeverityLevel::Information, message);
    }
    Logger::write(SeverityLevel::Critical, message);

    EXPECT_EQ(built, 1);
    EXPECT_TRUE(errors->lines.empty());
    EXPECT_EQ(verbose->lines, another->lines);
    EXPECT_EQ(verbose->lines.size(), 1U);
}

TEST(Logger, servicesCanBeDetachedWhileAnotherThreadLogs)
{
    std::atomic<bool> isStopped = false;
    std::thread writer([&] {
        while (!isStopped)
            Logger::write(SeverityLevel::Verbose, "tick");
    });
    for (int i = 0; i < 2000; ++i)
        const Attached shortLived(std::make_shared<BrokenService>());
    isStopped = true;
    writer.join();
    EXPECT_FALSE(Logger::hasServices());
}

TEST(Logger, unhandledFailuresAreLoggedButNotCancellations)
{
    const auto recorder = std::make_shared<Recorder>();
    const Attached attached(recorder);

    reportFailure(std::make_exception_ptr(StorageError("The disk is gone.")));
    reportFailure(std::make_exception_ptr(CanceledError()));

    ASSERT_EQ(recorder->lines.size(), 1U);
    EXPECT_TRUE(recorder->lines[0].startsWith("Critical - LoggerTest.cpp - TestBody - "));
    EXPECT_TRUE(recorder->lines[0].endsWith("StorageError: The disk is gone."));
}

TEST(Logger, failingSubscriberIsLoggedWithoutTheValue)
{
    const auto recorder = std::make_shared<Recorder>();
    const Attached attached(recorder);
    Observable<QString> password;
    const auto subscription = password.propertyChanged.subscribe([](const QString&) { throw Error("listener"); });

    EXPECT_TRUE(password.set("secret"));

    EXPECT_EQ(password.value(), "secret");
    ASSERT_EQ(recorder->lines.size(), 1U);
    EXPECT_TRUE(recorder->lines[0].startsWith("Error - "));
    EXPECT_TRUE(recorder->lines[0].endsWith(" - value - Error: listener")) << recorder->lines[0].toStdString();
}
