#include <framework/Threads.h>
#include <gtest/gtest.h>
#include <latch>
#include <QDir>
#include <support/Await.h>
#include <thread>

TEST(Pool, blockedThreadsDoNotDelayOtherWork)
{
    const int blocked = static_cast<int>(std::thread::hardware_concurrency()) * 2;
    std::latch release(1);
    std::atomic<int> ended = 0;
    for (int i = 0; i < blocked; ++i)
        runOnPool([&] {
            release.wait();
            ++ended;
        });
    std::atomic<bool> hasRun = false;
    runOnPool([&] { hasRun = true; });
    EXPECT_TRUE(waitUntil([&] { return hasRun.load(); }));
    EXPECT_EQ(ended, 0);
    release.count_down();
    EXPECT_TRUE(waitUntil([&] { return ended == blocked; }));
}

TEST(Pool, cpuBoundWorkDoesNotAddThreads)
{
    const auto threads = [] { return QDir("/proc/self/task").count(); };
    const auto before = threads();
    const int cores = static_cast<int>(std::thread::hardware_concurrency());
    std::atomic<int> ended = 0;
    for (int i = 0; i < cores * 8; ++i)
        runOnPool([&] {
            const auto end = std::chrono::steady_clock::now() + std::chrono::milliseconds(30);
            while (std::chrono::steady_clock::now() < end) { }
            ++ended;
        });
    EXPECT_TRUE(waitUntil([&] { return ended == cores * 8; }));
    EXPECT_LE(threads(), before + cores + 2); // one worker per core, but at least two, and a thread that monitors them
}

// When the pool is closed, pending delayed calls are dropped, because they would access the destroyed state of the
// program.
TEST(Pool, closingWaitsForRunningWorkAndDropsLaterWork)
{
    GTEST_FLAG_SET(death_test_style, "threadsafe"); // a forked process would have no pool threads
    const auto end = [] {
        std::atomic<bool> hasEnded = false;
        runOnPool([&] {
            std::this_thread::sleep_for(std::chrono::milliseconds(50));
            hasEnded = true;
        });
        closePool();
        if (!hasEnded)
            std::_Exit(1);
        runOnPool([] { std::_Exit(2); });
        std::this_thread::sleep_for(std::chrono::milliseconds(50));
        std::_Exit(0);
    };
    EXPECT_EXIT(end(), testing::ExitedWithCode(0), "");
}
