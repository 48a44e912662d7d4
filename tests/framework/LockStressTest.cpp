#include <framework/AsyncLock.h>
#include <framework/AsyncReadWriteLock.h>
#include <framework/Delay.h>
#include <gtest/gtest.h>
#include <support/Await.h>
#include <thread>

namespace {

constexpr int coroutineCount = 100;
constexpr int rounds = 25;

// Shared by all tasks of one test.
struct Counters {
    std::atomic<int> inside = 0;
    std::atomic<int> tooMany = 0;
    std::atomic<int> granted = 0;
    std::atomic<int> canceled = 0;
};

// Enters the lock repeatedly, alternating between the pool and the UI thread, while every third wait is canceled.
template <class Enter> Task<> compete(Enter enter, int limit, int coroutine, Counters* counters)
{
    for (int round = 0; round < rounds; ++round) {
        if ((coroutine + round) % 2 == 0)
            co_await toPool();
        else
            co_await toUi();
        std::stop_source stopSource;
        std::jthread canceler;
        if ((coroutine + round) % 3 == 0)
            canceler = std::jthread([stopSource]() mutable { stopSource.request_stop(); });
        try {
            auto hold = co_await enter(stopSource.get_token());
            counters->tooMany += ++counters->inside > limit;
            ++counters->granted;
            if (round % 4 == 0)
                co_await toPool();
            --counters->inside;
            if (round % 2 == 0)
                hold.release();
        } catch (const CanceledError&) {
            ++counters->canceled;
        }
    }
}

template <class Enter> void runConcurrently(Enter enter, int limit)
{
    Counters counters;
    std::vector<Task<>> tasks;
    for (int coroutine = 0; coroutine < coroutineCount; ++coroutine)
        tasks.push_back(compete(enter, limit, coroutine, &counters));
    await(all(std::move(tasks)));
    EXPECT_EQ(counters.tooMany, 0);
    EXPECT_EQ(counters.inside, 0);
    EXPECT_EQ(counters.granted + counters.canceled, coroutineCount * rounds);
    EXPECT_GT(counters.granted, coroutineCount * rounds / 2);
    EXPECT_GT(counters.canceled, 0);
}

} // namespace

TEST(LockStress, lockStaysExclusiveWhileWaitsAreCanceled)
{
    AsyncLock lock;
    runConcurrently([&](std::stop_token token) { return lock.lock(std::move(token)); }, 1);
    EXPECT_EQ(lock.referenceCount(), 0u);
}

TEST(LockStress, semaphoresLoseNoSlotWhileWaitsAreCanceled)
{
    AsyncSemaphore semaphore(3);
    runConcurrently([&](std::stop_token token) { return semaphore.wait(std::move(token)); }, 3);
    EXPECT_EQ(semaphore.referenceCount(), 0u);
}

TEST(LockStress, concurrentWritersLoseNoChanges)
{
    AsyncReadWriteLock lock;
    long value = 0; // only guarded by the lock
    const auto work = [](AsyncReadWriteLock* lock, long* value, int coroutine) -> Task<long> {
        long seen = 0;
        for (int round = 0; round < rounds; ++round) {
            co_await toPool();
            if (coroutine % 4 == 0) {
                const auto hold = co_await lock->lockWrite();
                ++*value;
            } else {
                const auto hold = co_await lock->lockRead();
                seen += *value;
            }
        }
        co_return seen;
    };
    std::vector<Task<long>> tasks;
    for (int coroutine = 0; coroutine < coroutineCount; ++coroutine)
        tasks.push_back(work(&lock, &value, coroutine));
    await(all(std::move(tasks)));
    EXPECT_EQ(value, coroutineCount / 4 * rounds);
}

TEST(LockStress, delaysFinishWheneverTheyAreCanceled)
{
    const auto work = [](int coroutine) -> Task<int> {
        std::stop_source stopSource;
        const std::jthread canceler([stopSource, coroutine]() mutable {
            std::this_thread::sleep_for(std::chrono::microseconds(coroutine * 20));
            stopSource.request_stop();
        });
        try {
            co_await delay(std::chrono::milliseconds(2), stopSource.get_token());
        } catch (const CanceledError&) {
            co_return 0;
        }
        co_return 1;
    };
    std::vector<Task<int>> tasks;
    for (int coroutine = 0; coroutine < coroutineCount; ++coroutine)
        tasks.push_back(work(coroutine));
    EXPECT_EQ(await(all(std::move(tasks))).size(), size_t(coroutineCount));
}
