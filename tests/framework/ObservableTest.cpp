#include <cmath>
#include <framework/Observable.h>
#include <gtest/gtest.h>

TEST(Event, subscriptionThatEndsDuringTheEventIsNotCalled)
{
    Event<int> event;
    std::vector<int> notifications;
    Subscription second;
    const auto first = event.subscribe([&](int value) {
        notifications.push_back(value);
        second.reset();
    });
    second = event.subscribe([&](int value) { notifications.push_back(-value); });
    event(1);
    EXPECT_EQ(notifications, std::vector{1});
}

TEST(Observable, settingAnEqualValueIsNotReported)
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

TEST(Observable, valueIsKeptIfASubscriberThrows)
{
    Observable<int> observable(1);
    const auto subscription = observable.changed.subscribe([](int, int) { throw std::runtime_error("listener"); });
    EXPECT_THROW(observable.set(2), std::runtime_error);
    EXPECT_EQ(observable.value(), 2);
}

TEST(Observable, readOnlyWrapperIsNotifiedBeforeTheOwner)
{
    struct Document {
    } document;
    Observable<Document, int> source(&document, 5);
    const ObservableReadOnly<Document, int> face(source);
    QStringList notifications;
    const auto listener = [&](const char* name) {
        return [&notifications, &document, name](Document* sender, int old, int now) {
            EXPECT_EQ(sender, &document);
            notifications += QStringLiteral("%1 %2>%3").arg(name).arg(old).arg(now);
        };
    };
    const auto last = source.changed.subscribe(listener("owner"));
    const auto first = static_cast<Observable<int>&>(source).changed.subscribe(
        [&](int old, int now) { notifications += QStringLiteral("value %1>%2").arg(old).arg(now); });
    const auto second = face.attachAndNotify(listener("face"));
    source.set(6);
    EXPECT_EQ(notifications, (QStringList{"face 0>5", "value 5>6", "face 5>6", "owner 5>6"}));
    EXPECT_EQ(face.value(), 6);
}

TEST(Observable, nestedChangesDoNotAlterTheReportedValues)
{
    Observable<int> observable;
    const auto first = observable.changed.subscribe([&](int, int now) { observable.set(std::min(now + 1, 3)); });
    std::vector<std::pair<int, int>> changes;
    const auto second = observable.changed.subscribe([&](int old, int now) { changes.emplace_back(old, now); });
    observable.set(1);
    EXPECT_EQ(changes, (std::vector<std::pair<int, int>>{{2, 3}, {1, 2}, {0, 1}}));
}
