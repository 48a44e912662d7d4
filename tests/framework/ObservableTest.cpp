#include <cmath>
#include <framework/Observable.h>
#include <gtest/gtest.h>

TEST(Event, endedSubscriptionIsNotCalledEvenByARaiseInProgress)
{
    Event<int> event;
    std::vector<int> heard;
    Subscription second;
    const auto first = event.subscribe([&](int value) {
        heard.push_back(value);
        second.reset();
    });
    second = event.subscribe([&](int value) { heard.push_back(-value); });
    event(1);
    EXPECT_EQ(heard, std::vector{1});
}

TEST(Observable, announcesOnlyRealChanges)
{
    Observable<double> observable(std::nan(""));
    std::vector<std::pair<double, double>> changes;
    const auto subscription =
        observable.changed.subscribe([&](double old, double now) { changes.emplace_back(old, now); });
    EXPECT_FALSE(observable.set(std::nan("")));
    EXPECT_TRUE(observable.set(1));
    EXPECT_FALSE(observable.set(1));
    EXPECT_TRUE(observable.set(2));
    ASSERT_EQ(changes.size(), 2u);
    EXPECT_EQ(changes.back(), std::pair(1.0, 2.0));
}

TEST(Observable, keepsTheValueWhenAListenerFails)
{
    Observable<int> observable(1);
    const auto subscription = observable.changed.subscribe([](int, int) { throw std::runtime_error("listener"); });
    EXPECT_THROW(observable.set(2), std::runtime_error);
    EXPECT_EQ(observable.value(), 2);
}
