#include "Disk.h"

#include <algorithm>
#include <services/FileLoggingService.h>

namespace {

using FileLogTest = Disk;

} // namespace

TEST_F(FileLogTest, isContinuedWithoutWhatHappenedWhileItWasOff)
{
    const auto folder = directory();
    const auto here = std::source_location::current();
    const auto act = [&](const QString& text) {
        const LogProperties properties{{"left", "out"}};
        Logger::write(SeverityLevel::Warning, text, properties, here);
    };
    std::vector<std::weak_ptr<IFile>> files; // a line that is still being written holds its file
    for (const auto* text : {"first", "second"}) {
        const auto file = await(folder->createFile("Log.dat", CollisionOption::OpenIfExists));
        const auto log = makeShared<FileLoggingService>(file);
        files.push_back(file);
        Logger::attach(log);
        act(text);
        Logger::detach(log);
        act("unheard");
    }
    const auto line = QStringLiteral("Warning - FileLogTest.cpp - TestBody - Line:%1 - ").arg(here.line());
    const auto expected = (line + "first\r\n" + line + "second\r\n").toUtf8();
    EXPECT_TRUE(waitUntil([&] { return std::ranges::all_of(files, &std::weak_ptr<IFile>::expired); }));
    EXPECT_EQ(read(path("Log.dat")), expected);
}

TEST_F(FileLogTest, losesWhatCannotBeWrittenInSilence)
{
    const auto file = createFile("Log.dat");
    const auto log = makeShared<FileLoggingService>(file);
    await(file->remove(true));
    Logger::attach(log);
    Logger::write(SeverityLevel::Critical, "nobody hears this");
    Logger::detach(log);
    EXPECT_TRUE(waitUntil([&] { return log.use_count() == 1 && file.use_count() == 2; }));
}
