#include <framework/AsyncCollection.h>
#include <framework/UIThread.h>
#include <gtest/gtest.h>
#include <support/Await.h>

namespace {

using Names = std::vector<QString>;

// Records the changes and hooks of a collection in the order in which they happen. The hooks take some time.
class AsyncCollectionTest : public testing::Test {
protected:
    void SetUp() override { await(names.add(Names{"a", "b", "c", "d"})); }

    // Returns the events since the last call.
    Names takeEvents() { return std::exchange(_events, {}); }

    Task<> record(QString hook, QString name)
    {
        _events.push_back(hook + name);
        const auto later = [] { };
        co_await UIThread::invokeAsync(later);
        _events.push_back(hook + name + "!");
    }

    AsyncCollection<QString> names{
        [this](QString name) { return record("+", name); },
        [this](QString name) { return record("-", name); },
    };

private:
    Names _events;
    Subscription _changes = names.items().changed.subscribe([this](const CollectionChange<QString>& change) {
        static const std::map<CollectionAction, QString> actions = {{CollectionAction::Add, "add"},
            {CollectionAction::Remove, "remove"}, {CollectionAction::Replace, "replace"},
            {CollectionAction::Move, "move"}, {CollectionAction::Reset, "reset"}};
        _events.push_back(actions.at(change.action));
    });
};

} // namespace

TEST_F(AsyncCollectionTest, itemsAreAddedAfterTheHookOfThePreviousOne)
{
    EXPECT_EQ(takeEvents(), (Names{"add", "+a", "+a!", "add", "+b", "+b!", "add", "+c", "+c!", "add", "+d", "+d!"}));
    const auto inserted = names.insert(1, Names{"x", "y"});
    const auto removed = names.removeRange(3, 2);
    await(inserted);
    await(removed);
    EXPECT_EQ(names.items().items(), (Names{"a", "x", "y", "d"}));
    EXPECT_EQ(
        takeEvents(), (Names{"add", "+x", "+x!", "add", "+y", "+y!", "remove", "-b", "-b!", "remove", "-c", "-c!"}));
}

TEST_F(AsyncCollectionTest, hooksOfClearAndReplaceRunConcurrently)
{
    takeEvents();
    await(names.replace(0, "x"));
    EXPECT_EQ(takeEvents(), (Names{"replace", "-a", "+x", "-a!", "+x!"}));
    await(names.removeRange(0, 2));
    takeEvents();
    await(names.reset({"n"}));
    EXPECT_EQ(takeEvents(), (Names{"reset", "-c", "-d", "-c!", "-d!", "add", "+n", "+n!"}));
}

TEST_F(AsyncCollectionTest, failedOperationReleasesTheLock)
{
    EXPECT_THROW(await(names.insert(5, "x")), ArgumentOutOfRangeError);
    EXPECT_THROW(await(names.removeAt(4)), ArgumentOutOfRangeError);
    EXPECT_THROW(await(names.removeRange(0, 0)), ArgumentOutOfRangeError);
    EXPECT_THROW(await(names.moveItem("x", 0)), ArgumentOutOfRangeError);
    EXPECT_THROW(await(names.replace(-1, "x")), ArgumentOutOfRangeError);
    EXPECT_FALSE(await(names.addUnique("a")) || await(names.remove("x")));
    EXPECT_EQ(names.items().items(), (Names{"a", "b", "c", "d"}));

    // Removes the items up to the end of the list, and then throws.
    EXPECT_THROW(await(names.removeRange(2, 5)), ArgumentOutOfRangeError);
    EXPECT_EQ(names.items().items(), (Names{"a", "b"}));
}

TEST_F(AsyncCollectionTest, queriesWaitForTheWriteLock)
{
    auto writing = await(names.write());
    const auto found = names.find([](const QString& name) { return name > "b"; });
    const auto one = names.singleOrDefault([](const QString& name) { return name == "x"; });
    const auto two = names.singleOrDefault([](const QString& name) { return name < "c"; });
    writing.items.add("x");
    EXPECT_FALSE(waitUntil([&] { return found.isDone() || one.isDone(); }, 20));
    writing.lock.release();
    EXPECT_EQ(await(found), (Names{"c", "d", "x"}));
    EXPECT_EQ(await(one), "x");
    EXPECT_THROW(await(two), InvalidOperationError);
}
