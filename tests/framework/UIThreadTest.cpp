#include <framework/UIThread.h>
#include <gtest/gtest.h>
#include <support/Await.h>

TEST(UIThread, functionsAreQueuedUnlessTheyMayRunImmediately)
{
    std::vector<int> order;
    UIThread::invoke([&] { order.push_back(3); });
    UIThread::invoke([&] { order.push_back(1); }, false);
    order.push_back(2);
    EXPECT_TRUE(waitUntil([&] { return order.size() == 3; }));
    EXPECT_EQ(order, (std::vector{1, 2, 3}));
}

TEST(UIThread, invokeAsyncReturnsTheResultOrThrowsTheFailure)
{
    const auto fromPool = [](auto function) -> Task<int> {
        co_await toPool();
        co_return co_await UIThread::invokeAsync(function);
    };
    EXPECT_EQ(await(fromPool([] { return UIThread::isUIThread() ? 42 : 0; })), 42);
    const auto later = []() -> Task<int> {
        co_await toPool();
        throw ArgumentError("broken");
    };
    EXPECT_THROW(await(fromPool(later)), ArgumentError);
}

TEST(UIThread, failureOfAPostedFunctionIsReportedAndTheNextOneRuns)
{
    std::vector<QString> reported;
    setFailureHandler([&](const auto& failure, const auto&) { reported.push_back(failureText(failure)); });
    bool hasGoneOn = false;
    UIThread::invoke([] { throw ArgumentError("posted"); });
    UIThread::invoke([&] { hasGoneOn = true; });
    EXPECT_TRUE(waitUntil([&] { return hasGoneOn; }));
    setFailureHandler(nullptr);
    EXPECT_EQ(reported, std::vector<QString>{"posted"});
    EXPECT_THROW(UIThread::initialize(), InvalidOperationError);
}

TEST(UIThread, closingDropsPendingAndLaterFunctions)
{
    const auto end = [] {
        UIThread::invoke([] { std::_Exit(1); });
        UIThread::close();
        UIThread::invoke([] { std::_Exit(2); });
        QCoreApplication::processEvents();
        std::_Exit(0);
    };
    EXPECT_EXIT(end(), testing::ExitedWithCode(0), "");
}
