#include "Disk.h"

#include <services/FileLoggingService.h>

namespace {

using FileLogTest = Disk;

} // namespace

TEST_F(FileLogTest, logIsContinuedAfterARestart)
{
    const auto folder = directory();
    const auto here = std::source_location::current();
    const auto act = [&](const QString& text) {
        const LogProperties properties{{"left", "out"}};
        Logger::write(SeverityLevel::Warning, text, properties, here);
    };
    for (const auto* text : {"first", "second"}) {
        auto file = await(folder->createFile("Log.dat", CollisionOption::OpenIfExists));
        auto log = makeShared<FileLoggingService>(file);
        Logger::attach(log);
        act(text);
        Logger::detach(log);
        act("unheard");

        const std::weak_ptr<IFile> stillWritten = file; // the pending line keeps a reference to it
        file.reset();
        log.reset();
        ASSERT_TRUE(waitUntil([&] { return stillWritten.expired(); }));
    }
    const auto line = QStringLiteral("Warning - FileLogTest.cpp - TestBody - Line:%1 - ").arg(here.line());
    const auto expected = (line + "first\r\n" + line + "second\r\n").toUtf8();
    EXPECT_EQ(read(path("Log.dat")), expected);
}

TEST_F(FileLogTest, writeErrorsOfTheLogAreIgnored)
{
    const auto file = createFile("Log.dat");
    const auto log = makeShared<FileLoggingService>(file);
    await(file->remove(true));
    Logger::attach(log);
    Logger::write(SeverityLevel::Critical, "nobody hears this");
    Logger::detach(log);
    EXPECT_TRUE(waitUntil([&] { return log.use_count() == 1 && file.use_count() == 2; }));
}
