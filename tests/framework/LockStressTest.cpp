#include <framework/AsyncLock.h>
#include <framework/AsyncReadWriteLock.h>
#include <framework/Delay.h>
#include <gtest/gtest.h>
#include <support/Await.h>
#include <thread>

namespace {

constexpr int flows = 100;
constexpr int rounds = 25;

// Shared by all tasks of one test.
struct Counters {
    std::atomic<int> inside = 0;
    std::atomic<int> tooMany = 0;
    std::atomic<int> granted = 0;
    std::atomic<int> canceled = 0;
};

// Enters the lock repeatedly, alternating between the pool and the UI thread, while every third wait is canceled.
template <class Enter> Task<> compete(Enter enter, int limit, int flow, Counters* counters)
{
    for (int round = 0; round < rounds; ++round) {
        if ((flow + round) % 2 == 0)
            co_await toPool();
        else
            co_await toUi();
        std::stop_source impatience;
        std::jthread canceler;
        if ((flow + round) % 3 == 0)
            canceler = std::jthread([impatience]() mutable { impatience.request_stop(); });
        try {
            auto hold = co_await enter(impatience.get_token());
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

template <class Enter> void letFlowsCompete(Enter enter, int limit)
{
    Counters counters;
    std::vector<Task<>> tasks;
    for (int flow = 0; flow < flows; ++flow)
        tasks.push_back(compete(enter, limit, flow, &counters));
    await(all(std::move(tasks)));
    EXPECT_EQ(counters.tooMany, 0);
    EXPECT_EQ(counters.inside, 0);
    EXPECT_EQ(counters.granted + counters.canceled, flows * rounds);
    EXPECT_GT(counters.granted, flows * rounds / 2);
    EXPECT_GT(counters.canceled, 0);
}

} // namespace

TEST(LockStress, locksLetOneInWhileWaitsAreCanceled)
{
    AsyncLock lock;
    letFlowsCompete([&](std::stop_token token) { return lock.lock(std::move(token)); }, 1);
    EXPECT_EQ(lock.referenceCount(), 0u);
}

TEST(LockStress, semaphoresLoseNoSlotWhileWaitsAreCanceled)
{
    AsyncSemaphore semaphore(3);
    letFlowsCompete([&](std::stop_token token) { return semaphore.wait(std::move(token)); }, 3);
    EXPECT_EQ(semaphore.referenceCount(), 0u);
}

TEST(LockStress, writersAreAloneAndReadersGetTheirTurn)
{
    AsyncReadWriteLock lock;
    long value = 0; // only guarded by the lock
    const auto work = [](AsyncReadWriteLock* lock, long* value, int flow) -> Task<long> {
        long seen = 0;
        for (int round = 0; round < rounds; ++round) {
            co_await toPool();
            if (flow % 4 == 0) {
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
    for (int flow = 0; flow < flows; ++flow)
        tasks.push_back(work(&lock, &value, flow));
    await(all(std::move(tasks)));
    EXPECT_EQ(value, flows / 4 * rounds);
}

TEST(LockStress, delaysEndOnceHoweverTheyAreCanceled)
{
    const auto work = [](int flow) -> Task<int> {
        std::stop_source impatience;
        const std::jthread canceler([impatience, flow]() mutable {
            std::this_thread::sleep_for(std::chrono::microseconds(flow * 20));
            impatience.request_stop();
        });
        try {
            co_await delay(std::chrono::milliseconds(2), impatience.get_token());
        } catch (const CanceledError&) {
            co_return 0;
        }
        co_return 1;
    };
    std::vector<Task<int>> tasks;
    for (int flow = 0; flow < flows; ++flow)
        tasks.push_back(work(flow));
    EXPECT_EQ(await(all(std::move(tasks))).size(), size_t(flows));
}
