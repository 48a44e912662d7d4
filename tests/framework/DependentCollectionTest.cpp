#include <framework/DependentCollection.h>
#include <framework/ViewModelBase.h>
#include <gtest/gtest.h>
#include <support/Await.h>

namespace {

class Entry : public ViewModelPartBase {
public:
    explicit Entry(QString name) : name(std::move(name)) { }

    QString name;
    bool failsToDeactivate = false;

protected:
    Task<> onDeactivate() override
    {
        if (failsToDeactivate)
            throw Error(name);
        co_return;
    }
};

class Owner : public ViewModelBase {
public:
    std::shared_ptr<DependentCollectionSingleSelect<Owner, Entry>> entries = createCollectionSingleSelect<Entry>(this);

    std::shared_ptr<Entry> add(QString name)
    {
        const auto entry = makeShared<Entry>(std::move(name));
        await(entries->add(entry));
        return entry;
    }

    // Returns the selected entry, its index, and which commands are enabled.
    QString selection() const
    {
        const auto selected = entries->selectedItem.value();
        for (const auto& entry : *entries)
            EXPECT_EQ(entry->isSelected(), entry == selected) << entry->name.toStdString();
        return (selected ? selected->name : QStringLiteral("-")) + QString::number(entries->selectedIndex.value())
            + (entries->commandSelectPrevious.isEnabled() ? "<" : "")
            + (entries->commandSelectNext.isEnabled() ? ">" : "");
    }
};

} // namespace

TEST(DependentCollection, itemsAreActivatedAndDisposedWithTheirOwner)
{
    const auto owner = makeShared<Owner>();
    const auto a = owner->add("a");
    EXPECT_FALSE(a->isActive());
    await(owner->activate());
    const auto b = owner->add("b");
    EXPECT_TRUE(a->isActive() && b->isActive());
    await(owner->entries->remove(a));
    EXPECT_FALSE(a->isActive() || a->isDisposed());
    await(owner->disposeAsync());
    EXPECT_TRUE(b->isDisposed());
    EXPECT_EQ(owner->entries->count(), 1);
}

TEST(DependentCollection, clearingDisposesEveryItemAlsoWhenOneFailsToDeactivate)
{
    const auto owner = makeShared<Owner>();
    await(owner->activate());
    const auto a = owner->add("a");
    const auto b = owner->add("b");
    a->failsToDeactivate = true;
    EXPECT_THROW(await(owner->entries->clearAndDisposeAll()), Error);
    EXPECT_EQ(owner->entries->count(), 0);
    EXPECT_TRUE(a->isDisposed() && b->isDisposed());
}

TEST(DependentCollection, selectionStaysWithItsItem)
{
    const auto owner = makeShared<Owner>();
    auto& entries = *owner->entries;
    EXPECT_EQ(owner->selection(), "--1");
    const auto a = owner->add("a");
    const auto b = owner->add("b");
    const auto c = owner->add("c");
    EXPECT_EQ(owner->selection(), "--1>");
    entries.commandSelectNext.execute();
    EXPECT_EQ(owner->selection(), "a0>");
    entries.selectedItem.set(c);
    EXPECT_EQ(owner->selection(), "c2<");
    await(entries.remove(a));
    EXPECT_EQ(owner->selection(), "c1<");
    await(entries.insert(0, makeShared<Entry>("x")));
    EXPECT_EQ(owner->selection(), "c2<");
    await(entries.move(2, 0)); // the order is now c x b
    EXPECT_EQ(owner->selection(), "c0>");
    await(entries.replace(0, makeShared<Entry>("d")));
    EXPECT_EQ(owner->selection(), "d0>");
    EXPECT_FALSE(c->isSelected());
    entries.selectedIndex.set(1);
    EXPECT_EQ(owner->selection(), "x1<>");
    await(entries.removeAt(1));
    EXPECT_EQ(owner->selection(), "--1<>");
    entries.selectedIndex.set(7); // simulates a view that has not been notified of a change yet
    EXPECT_EQ(owner->selection(), "--1>");
    entries.selectedIndex.set(1);
    await(entries.clear());
    EXPECT_EQ(owner->selection(), "--1");
    EXPECT_FALSE(b->isSelected());
}

TEST(DependentCollection, severalItemsCanBeSelected)
{
    const auto owner = makeShared<Owner>();
    DependentCollectionMultiSelect<Owner, Entry> entries(owner.get());
    const auto a = makeShared<Entry>("a");
    const auto b = makeShared<Entry>("b");
    const auto c = makeShared<Entry>("c");
    await(entries.add({a, b}));
    entries.selectedItems.addRange({a, b});
    EXPECT_TRUE(a->isSelected() && b->isSelected());
    await(entries.replace(0, c));
    EXPECT_EQ(entries.selectedItems.items(), (std::vector{b, c}));
    EXPECT_TRUE(!a->isSelected() && c->isSelected());
    await(entries.clear());
    EXPECT_TRUE(entries.selectedItems.isEmpty());
    EXPECT_FALSE(b->isSelected() || c->isSelected());
}
