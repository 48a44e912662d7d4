#include <framework/AsyncLock.h>
#include <framework/AsyncReadWriteLock.h>
#include <framework/Delay.h>
#include <gtest/gtest.h>
#include <support/Await.h>

using namespace std::chrono_literals;

TEST(AsyncSemaphore, releasedSlotSkipsCanceledWaits)
{
    AsyncSemaphore semaphore(3);
    auto first = await(semaphore.wait());
    const auto second = await(semaphore.wait());
    const auto third = await(semaphore.wait());
    std::stop_source stopSource;
    const auto fourth = semaphore.wait(stopSource.get_token());
    const auto fifth = semaphore.wait();
    EXPECT_FALSE(waitUntil([&] { return fourth.isDone() || fifth.isDone(); }, 20));
    EXPECT_EQ(semaphore.referenceCount(), 5u);

    stopSource.request_stop();
    EXPECT_TRUE(waitUntil([&] { return fourth.isCanceled(); }));
    EXPECT_FALSE(fifth.isDone());
    first.release();
    const auto slot = await(fifth);
    EXPECT_EQ(semaphore.referenceCount(), 3u);
}

TEST(AsyncSemaphore, canceledTokenTakesNoSlot)
{
    AsyncSemaphore semaphore(1);
    std::stop_source canceled;
    canceled.request_stop();
    EXPECT_TRUE(semaphore.wait(canceled.get_token()).isCanceled());
    EXPECT_EQ(semaphore.referenceCount(), 0u);
    EXPECT_THROW(AsyncSemaphore(0), ArgumentOutOfRangeError);
}

TEST(AsyncLock, releaseDoesNotRunTheNextWaiterDirectly)
{
    AsyncLock lock;
    std::vector<int> order;
    const auto enter = [](AsyncLock& lock, std::vector<int>& order, int name) -> Task<> {
        auto hold = co_await lock.lock();
        order.push_back(name);
        co_await delay(1ms);
        hold.release();
        order.push_back(-name);
    };
    const auto first = enter(lock, order, 1);
    const auto second = enter(lock, order, 2);
    await(all(std::vector{first, second}));
    EXPECT_EQ(order, (std::vector{1, -1, 2, -2}));
    EXPECT_EQ(lock.referenceCount(), 0u);
}

TEST(AsyncLock, waitersContinueAfterTheLockIsDestroyed)
{
    auto lock = std::make_unique<AsyncLock>();
    auto first = await(lock->lock());
    const auto second = lock->lock();
    lock.reset();
    first.release();
    await(second).release();
}

TEST(KeyedAsyncLock, differentKeysDoNotBlockEachOther)
{
    KeyedAsyncLock<QString> locks;
    auto first = await(locks.lock("a"));
    const auto same = locks.lock("a");
    EXPECT_TRUE(locks.lock("b").isDone());
    EXPECT_FALSE(same.isDone());
    first.release();
    await(same).release();
}

TEST(AsyncReadWriteLock, waitingWritersHavePriorityOverNewReaders)
{
    AsyncReadWriteLock lock;
    auto reader = await(lock.lockRead());
    auto sameTime = await(lock.lockRead());
    const auto firstWriter = lock.lockWrite();
    const auto laterReader = lock.lockRead();
    const auto lastReader = lock.lockRead();
    const auto secondWriter = lock.lockWrite();
    reader.release();
    EXPECT_FALSE(waitUntil([&] { return firstWriter.isDone() || laterReader.isDone(); }, 20));
    sameTime.release();
    await(firstWriter).release();
    auto writing = await(secondWriter);
    EXPECT_FALSE(waitUntil([&] { return laterReader.isDone(); }, 20));
    writing.release();
    auto one = await(laterReader);
    auto two = await(lastReader);
    const auto thirdWriter = lock.lockWrite();
    EXPECT_FALSE(thirdWriter.isDone());
    one.release();
    two.release();
    await(thirdWriter).release();
}
