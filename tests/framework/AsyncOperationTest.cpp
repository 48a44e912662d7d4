#include <framework/AsyncCapacitor.h>
#include <framework/AsyncOperation.h>
#include <framework/Delay.h>
#include <gtest/gtest.h>
#include <support/Await.h>

using namespace std::chrono_literals;

TEST(AsyncOperation, secondCallJoinsTheCurrentRunUnlessItWasCanceled)
{
    std::vector<TaskSource<>> works;
    AsyncOperation operation([&](std::stop_token) { return works.emplace_back().task(); });
    const auto first = operation.begin();
    const auto joined = operation.begin();
    EXPECT_EQ(operation.executionCount(), 1u);

    operation.cancel();
    EXPECT_TRUE(first.isCanceled() && joined.isCanceled());
    const auto second = operation.begin();
    works[0].complete(); // the canceled run ends later, and must not affect the new one
    EXPECT_FALSE(waitUntil([&] { return second.isDone(); }, 20));
    works[1].complete();
    await(second);
    EXPECT_EQ(operation.executionCount(), 2u);
    EXPECT_EQ(operation.completedCount(), 1u);
}

TEST(AsyncOperation, failedRunIsReportedAndCountsAsCompleted)
{
    std::vector<QString> reported;
    setFailureHandler([&](const auto& failure, const auto&) { reported.push_back(failureText(failure)); });
    AsyncOperation operation(
        [](std::stop_token) -> Task<> {
            EXPECT_FALSE(isOnUiThread());
            throw FormatError("unreadable");
            co_return;
        },
        true);
    await(operation.begin());
    setFailureHandler(nullptr);
    EXPECT_EQ(reported, std::vector<QString>{"unreadable"});
    EXPECT_EQ(operation.completedCount(), 1u);
}

TEST(AsyncOperation, destructorCancelsTheCurrentRun)
{
    std::stop_token seen;
    const TaskSource<> work;
    auto operation = std::make_unique<AsyncOperation>([&](std::stop_token token) {
        seen = token;
        return work.task();
    });
    const auto run = operation->begin();
    operation.reset();
    EXPECT_TRUE(run.isCanceled());
    EXPECT_TRUE(seen.stop_requested());
    work.complete();
    EXPECT_FALSE(waitUntil([] { return false; }, 10)); // lets the run end after its operation was destroyed
}

TEST(AsyncCapacitor, leadingThrottleExecutesImmediatelyAndOnceAfterTheDelay)
{
    AsyncCapacitor throttle(true, 100ms);
    QElapsedTimer timer;
    timer.start();
    const auto first = throttle.requestExecute();
    const auto second = throttle.requestExecute();
    const auto third = throttle.requestExecute();
    const auto fourth = throttle.requestExecute();
    EXPECT_TRUE(first.result());
    EXPECT_FALSE(third.result() || fourth.result());
    EXPECT_FALSE(second.isDone());
    EXPECT_TRUE(await(second));
    EXPECT_GE(timer.elapsed(), 100);

    EXPECT_FALSE(throttle.requestExecute().isDone()); // the second execution has also started a delay
    throttle.reset();
    EXPECT_TRUE(throttle.requestExecute().result());
    await(delay(250ms));
    EXPECT_TRUE(throttle.requestExecute().result());
}

TEST(AsyncCapacitor, trailingThrottleExecutesOnlyAfterTheDelay)
{
    AsyncCapacitor throttle(false, 50ms);
    QElapsedTimer timer;
    timer.start();
    const auto first = throttle.requestExecute();
    EXPECT_FALSE(throttle.requestExecute().result());
    EXPECT_FALSE(first.isDone());
    EXPECT_TRUE(await(first));
    EXPECT_GE(timer.elapsed(), 50);
    EXPECT_FALSE(throttle.requestExecute().isDone());
    await(delay(60ms));
}
