#include <framework/CollectionBindingAsync.h>
#include <framework/CollectionBindingTwoWayAsync.h>
#include <framework/Delay.h>
#include <gtest/gtest.h>
#include <support/Await.h>

namespace {

using Texts = std::vector<QString>;

QString upper(const QString& text)
{
    return text.toUpper();
}

Task<> takeAMoment(const QString& /*item*/)
{
    co_await toPool();
    co_await toUi();
}

} // namespace

TEST(CollectionBindingAsync, changesDuringInitializationAreAppliedInOrder)
{
    ObservableCollection<QString> source({"a", "b"});
    AsyncCollection<QString> target(takeAMoment, takeAMoment);
    await(target.add("old"));
    CollectionBindingAsync<QString, QString> binding(source, target, upper);
    const auto initialized = binding.initialize();
    source.insert(1, {"c", "d"}); // `source` is now a c d b
    source.move(0, 3); // c d b a
    source.replace(0, "e"); // e d b a
    source.removeRange(1, 2); // e a
    EXPECT_FALSE(initialized.isDone());
    ASSERT_TRUE(waitUntil([&] { return target.items().items() == Texts{"E", "A"}; }));
    source.clear();
    source.add("f");
    ASSERT_TRUE(waitUntil([&] { return target.items().items() == Texts{"F"}; }));
}

namespace {

// Model, and the list in which the user sees and edits it.
struct Favorites {
    ObservableCollection<QString> model{{"a", "b", "c"}};
    ObservableCollection<std::shared_ptr<QString>> shown;

    QString text() const
    {
        QString text;
        for (const auto& item : shown)
            text += *item;
        return text;
    }
};

} // namespace

TEST(CollectionBindingTwoWayAsync, targetMatchesTheModelAfterUserEdits)
{
    Favorites favorites;
    auto& [model, shown] = favorites;
    const CollectionBindingTwoWayAsync<QString, std::shared_ptr<QString>> binding(
        model, shown, [](const QString& text) { return std::make_shared<QString>(text.toUpper()); },
        [&](int index, std::shared_ptr<QString> item) -> Task<> {
            co_await toPool();
            co_await toUi();
            const int from = model.indexOf(item->toLower());
            if (from < 0)
                throw Error("The model refuses unknown items.");
            model.move(from, index);
        },
        nullptr);
    EXPECT_EQ(favorites.text(), "ABC");
    model.move(0, 2);
    EXPECT_EQ(favorites.text(), "BCA");

    const auto dragged = shown.removeAt(2);
    shown.insert(0, dragged);
    model.add("d"); // not shown until the edits above have been reported
    EXPECT_EQ(favorites.text(), "ABC");
    ASSERT_TRUE(waitUntil([&] { return favorites.text() == "ABCD"; }));
    EXPECT_EQ(model.items(), (Texts{"a", "b", "c", "d"}));
    EXPECT_EQ(shown.at(0), dragged);

    std::vector<QString> reported;
    setFailureHandler([&](const auto& failure, const auto&) { reported.push_back(failureText(failure)); });
    shown.insert(1, std::make_shared<QString>("X"));
    ASSERT_TRUE(waitUntil([&] { return favorites.text() == "ABCD"; }));
    setFailureHandler(nullptr);
    EXPECT_EQ(reported, (Texts{"The model refuses unknown items."}));
}
