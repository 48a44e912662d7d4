#include <framework/AsyncEnumerator.h>
#include <framework/Attempt.h>
#include <framework/Observable.h>
#include <framework/ObservableWaits.h>
#include <gtest/gtest.h>
#include <support/Await.h>

using namespace std::chrono_literals;

TEST(Delay, delayEndsImmediatelyWhenCanceled)
{
    QElapsedTimer timer;
    timer.start();
    await(delay(30ms));
    EXPECT_GE(timer.elapsed(), 30);
    std::stop_source stopSource;
    const auto wait = delay(1h, stopSource.get_token());
    EXPECT_FALSE(wait.isDone());
    stopSource.request_stop();
    EXPECT_THROW(await(wait), CanceledError);
}

TEST(Delay, timeoutEndsTheWaitForATask)
{
    const TaskSource<int> answer;
    EXPECT_FALSE(await(isDoneWithin(10ms, answer.task())));
    const auto wait = isDoneWithin(1h, answer.task());
    answer.fail(std::make_exception_ptr(StorageError("gone")));
    EXPECT_TRUE(await(wait));
}

TEST(Attempt, onlyTheGivenErrorTypeIsRetried)
{
    int tries = 0;
    const auto failing = [&](int failures) {
        return [&tries, failures]() -> Task<int> {
            co_await toPool();
            if (++tries <= failures)
                throw AccessDeniedError("locked");
            co_return 42;
        };
    };
    EXPECT_EQ(await(attempt<AccessDeniedError>(failing(2), 10, 1ms)), 42);
    EXPECT_EQ(tries, 3);

    tries = 0;
    EXPECT_EQ(await(attempt<StorageError>(failing(100), 3, 1ms)), 0);
    EXPECT_EQ(tries, 4);
    EXPECT_THROW(await(attempt<StorageError>(failing(100), 3, 1ms, true)), AccessDeniedError);

    tries = 0;
    EXPECT_THROW(await(attempt<NotFoundError>(failing(100))), AccessDeniedError);
    EXPECT_EQ(tries, 1);
}

TEST(Attempt, operationWithoutAResultReturnsWhetherItSucceeded)
{
    const auto fail = []() -> Task<> { throw StorageError("gone"); };
    EXPECT_TRUE(await(attempt<StorageError>(completedTask)));
    EXPECT_FALSE(await(attempt<StorageError>(fail, 0)));
}

TEST(ObservableWaits, waitReturnsTheValueThatEndedIt)
{
    Observable<int> state(1);
    EXPECT_EQ(await(whileIs(state, 2)), 1);
    const auto left = whileIs(state, 1);
    const auto reached = whenAny(state, {4, 5});
    const auto large = when(state, [](int value) { return value > 2; });
    EXPECT_FALSE(waitUntil([&] { return left.isDone() || reached.isDone() || large.isDone(); }, 10));
    state.set(4);
    state.set(1); // a value that was set only briefly counts as well
    EXPECT_EQ(await(left), 4);
    EXPECT_EQ(await(reached), 4);
    EXPECT_EQ(await(large), 4);
    EXPECT_FALSE(state.changed.hasSubscribers());
}

TEST(ObservableWaits, waitEndsIfItIsCanceledOrThePredicateThrows)
{
    Observable<int> state(1);
    std::stop_source stopSource;
    const auto wait = when(state, 2, stopSource.get_token());
    stopSource.request_stop();
    EXPECT_THROW(await(wait), CanceledError);
    EXPECT_TRUE(whileIs(state, 2, stopSource.get_token()).isCanceled());

    const auto broken = when(state, [](int value) { return value > 1 ? throw FormatError("broken") : false; });
    state.set(2);
    EXPECT_THROW(await(broken), FormatError);
}

TEST(AsyncEnumerator, onlyTheLastBatchIsIncomplete)
{
    int produced = 0;
    std::stop_source stopSource;
    const auto produce = [&](AsyncEnumeratorArgs<int>& step) -> Task<> {
        co_await toPool();
        if (produced == 5)
            step.isValid = false;
        else
            step.result = ++produced;
        if (produced == 4)
            stopSource.request_stop();
    };
    AsyncEnumerator<int> numbers(produce);
    EXPECT_EQ(await(numbers.moveNext(0)), std::vector<int>());
    EXPECT_EQ(await(numbers.moveNext(2)), (std::vector{1, 2}));
    EXPECT_THROW(await(numbers.moveNext(25, stopSource.get_token())), CanceledError);
    EXPECT_EQ(await(numbers.moveNext(25)), std::vector{5});
    EXPECT_FALSE(await(numbers.moveNext()));
}
