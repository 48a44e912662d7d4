#include <framework/Task.h>
#include <gtest/gtest.h>
#include <support/Await.h>
#include <thread>

namespace {

Task<int> answerFromPool(int answer)
{
    co_await toPool();
    EXPECT_FALSE(isOnUiThread());
    co_return answer;
}

Task<int> failOnPool()
{
    co_await toPool();
    throw ArgumentError("broken");
}

} // namespace

TEST(Task, runsToItsFirstWaitBeforeTheCallReturns)
{
    bool hasStarted = false;
    const auto work = [](bool* started) -> Task<> {
        *started = true;
        co_await toPool();
    };
    const auto task = work(&hasStarted);
    EXPECT_TRUE(hasStarted);
    await(task);
}

TEST(Task, awaitReturnsToTheUiThreadOrThePool)
{
    const auto work = []() -> Task<int> {
        const int first = co_await answerFromPool(20);
        EXPECT_TRUE(isOnUiThread());
        co_await toPool();
        const int second = co_await answerFromPool(22);
        EXPECT_FALSE(isOnUiThread());
        co_return first + second;
    };
    EXPECT_EQ(await(work()), 42);
}

TEST(Task, severalCoroutinesCanAwaitTheSameTask)
{
    const auto shared = answerFromPool(7);
    const auto reader = [](Task<int> task) -> Task<int> { co_return co_await task; };
    EXPECT_EQ(await(all(std::vector{reader(shared), reader(shared), reader(shared)})), (std::vector{7, 7, 7}));
}

TEST(Task, parametersAreDestroyedBeforeTheWaiterContinues)
{
    const auto token = std::make_shared<int>(1);
    const auto keep = [](std::shared_ptr<int>) -> Task<> { co_await toPool(); };
    const auto work = [](auto keeper, std::shared_ptr<int> object) -> Task<long> {
        co_await keeper(object);
        co_return object.use_count();
    };
    EXPECT_EQ(await(work(keep, token)), 2);
}

TEST(Task, allWaitsForEveryTaskAndRethrowsTheFirstFailure)
{
    const TaskSource<> slow;
    const auto everything = all(std::vector<Task<>>{
        [](Task<int> task) -> Task<> { co_await task; }(failOnPool()),
        slow.task(),
    });
    EXPECT_FALSE(waitUntil([&] { return everything.isDone(); }, 50));
    slow.complete();
    EXPECT_THROW(await(everything), ArgumentError);
}

TEST(Task, failureOfATaskThatIsNotAwaitedIsReported)
{
    std::vector<QString> reported;
    setFailureHandler(
        [&](const std::exception_ptr& failure, const auto&) { reported.push_back(failureText(failure)); });
    const auto fail = []() -> Task<> {
        throw ArgumentError("lost");
        co_return;
    };
    fail().forget();
    EXPECT_THROW(await(fail()), ArgumentError);
    {
        const TaskSource<> abandoned;
    } // the task is canceled, which does not count as a failure
    setFailureHandler(nullptr);
    EXPECT_EQ(reported, std::vector<QString>{"lost"});
}

TEST(Task, sourceWithoutAnOutcomeCancelsItsWaiters)
{
    std::optional<TaskSource<int>> source(std::in_place);
    const auto task = source->task();
    source.reset();
    EXPECT_TRUE(task.isCanceled());
    EXPECT_THROW(await(task), CanceledError);
}
