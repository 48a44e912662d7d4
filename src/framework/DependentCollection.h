#pragma once

#include <framework/AsyncCollection.h>
#include <framework/Commands.h>
#include <framework/Observable.h>
#include <framework/Steps.h>
#include <framework/ViewModels.h>

// List of child view models that follow the state of their parent. An added item is activated or deactivated like the
// parent, and a removed item is deactivated. The parent must outlive the list.
template <class T> class DependentCollection : public AsyncCollection<std::shared_ptr<T>>, public virtual IActivatable {
public:
    using Item = std::shared_ptr<T>;

    explicit DependentCollection(const IViewModel& parent) : _parent(parent) { }

    Task<> activate() override { return cascadeLocked(&IActivatable::activate); }
    Task<> deactivate() override { return cascadeLocked(&IActivatable::deactivate); }
    // Disposes the items, but keeps them in the list.
    Task<> disposeAsync() override { return cascadeLocked(&IActivatable::disposeAsync); }

    // Removes and disposes all items, even if deactivating one of them fails.
    Task<> clearAndDisposeAll();

protected:
    Task<> onItemAdded(Item item) override
    {
        Guard::isNotNull(item, "item");
        return _parent.isActive() ? item->activate() : item->deactivate();
    }
    Task<> onItemRemoved(Item item) override { return item->deactivate(); }

private:
    Task<> cascadeLocked(Task<> (IActivatable::*step)())
    {
        const auto lock = co_await this->internalLocker.lockRead();
        co_await cascade(this->items().items(), step);
    }
    Task<> clearInto(std::shared_ptr<std::vector<Item>> removedItems)
    {
        const auto lock = co_await this->internalLocker.lockWrite();
        *removedItems = this->items().items();
        co_await this->clearUnlocked();
    }

    const IViewModel& _parent;
};

// QML interface of a list with one selected item.
class SingleSelectBase : public NotifyBase {
    Q_OBJECT
    QML_NAMED_ELEMENT(SingleSelect)
    QML_UNCREATABLE("Belongs to a view model.")
    Q_PROPERTY(ObservableCollectionBase* items READ itemsForQml CONSTANT)
    Q_PROPERTY(ObservableBase* selectedItem READ selectedItemForQml CONSTANT)
    Q_PROPERTY(ObservableBase* selectedIndex READ selectedIndexForQml CONSTANT)
    Q_PROPERTY(ICommand* commandSelectNext READ selectNextForQml CONSTANT)
    Q_PROPERTY(ICommand* commandSelectPrevious READ selectPreviousForQml CONSTANT)

protected:
    virtual ObservableCollectionBase* itemsForQml() = 0;
    virtual ObservableBase* selectedItemForQml() = 0;
    virtual ObservableBase* selectedIndexForQml() = 0;
    virtual ICommand* selectNextForQml() = 0;
    virtual ICommand* selectPreviousForQml() = 0;
};

// List of child view models with at most one selected item. Set either `selectedItem` or `selectedIndex`: the other
// one, and the `isSelected` flags of the items, are updated. The selection stays on its item when other items are
// added, removed or moved.
template <class TSource, class TItem>
class DependentCollectionSingleSelect : public SingleSelectBase, public DependentCollection<TItem> {
public:
    using Item = std::shared_ptr<TItem>;

    explicit DependentCollectionSingleSelect(TSource* parent);

    Observable<TSource, Item> selectedItem;
    Observable<TSource, int> selectedIndex; // −1 if no item is selected
    DelegateCommand<> commandSelectNext{[this] { trySelect(selectedIndex.value() + 1); }, false};
    DelegateCommand<> commandSelectPrevious{[this] { trySelect(selectedIndex.value() - 1); }, false};

private:
    ObservableCollectionBase* itemsForQml() final { return &this->items(); }
    ObservableBase* selectedItemForQml() final { return &selectedItem; }
    ObservableBase* selectedIndexForQml() final { return &selectedIndex; }
    ICommand* selectNextForQml() final { return &commandSelectNext; }
    ICommand* selectPreviousForQml() final { return &commandSelectPrevious; }

    void trySelect(int newIndex)
    {
        if (newIndex >= 0 && newIndex < this->count())
            selectedIndex.set(newIndex);
    }
    void updateCommands();
    void onItemsChanged(const CollectionChange<Item>& change);
    void onSelectedIndexChanged(int newIndex);
    void onSelectedItemChanged(const Item& old, const Item& now);

    std::vector<Subscription> _subscriptions;
};

// List of child view models with any number of selected items. To select or deselect an item, add it to `selectedItems`
// or remove it from there.
template <class TSource, class TItem> class DependentCollectionMultiSelect : public DependentCollection<TItem> {
public:
    using Item = std::shared_ptr<TItem>;

    explicit DependentCollectionMultiSelect(TSource* parent);

    ObservableCollection<Item> selectedItems;

private:
    void onItemsChanged(const CollectionChange<Item>& change);
    static void onSelectedChanged(const CollectionChange<Item>& change);

    std::vector<Subscription> _subscriptions;
};

template <class T> Task<> DependentCollection<T>::clearAndDisposeAll()
{
    const auto removedItems = std::make_shared<std::vector<Item>>();
    const std::vector<std::function<Task<>()>> steps{
        [this, removedItems] { return clearInto(removedItems); },
        [removedItems] { return cascade(*removedItems, &IActivatable::disposeAsync); },
    };
    return allInOrder(steps);
}

template <class TSource, class TItem>
DependentCollectionSingleSelect<TSource, TItem>::DependentCollectionSingleSelect(TSource* parent)
    : DependentCollection<TItem>(*parent), selectedItem(parent), selectedIndex(parent, -1)
{
    _subscriptions.push_back(this->items().changed.subscribe([this](const auto& change) { onItemsChanged(change); }));
    _subscriptions.push_back(
        selectedIndex.changed.subscribe([this](auto*, int, int newIndex) { onSelectedIndexChanged(newIndex); }));
    _subscriptions.push_back(selectedItem.changed.subscribe(
        [this](auto*, const Item& old, const Item& now) { onSelectedItemChanged(old, now); }));
}

template <class TSource, class TItem>
void DependentCollectionSingleSelect<TSource, TItem>::onItemsChanged(const CollectionChange<Item>& change)
{
    const Item selected = selectedItem.value();
    if (change.action == CollectionAction::Replace && selected && selected == change.oldItems.front())
        selectedItem.set(change.newItems.front());
    else
        selectedIndex.set(selected ? this->items().indexOf(selected) : -1);

    if (selectedIndex.value() >= 0)
        return updateCommands();
    commandSelectNext.setIsEnabled(this->count() > 0);
    if (change.action == CollectionAction::Remove || change.action == CollectionAction::Reset)
        commandSelectPrevious.setIsEnabled(this->count() > 0);
}

template <class TSource, class TItem> void DependentCollectionSingleSelect<TSource, TItem>::updateCommands()
{
    commandSelectPrevious.setIsEnabled(selectedIndex.value() > 0);
    commandSelectNext.setIsEnabled(selectedIndex.value() < this->count() - 1);
}

template <class TSource, class TItem>
void DependentCollectionSingleSelect<TSource, TItem>::onSelectedIndexChanged(int newIndex)
{
    if (newIndex >= this->count()) {
        selectedIndex.set(-1); // a view may still set the index of a removed item
        return;
    }
    selectedItem.set(newIndex >= 0 ? this->at(newIndex) : nullptr);
    updateCommands();
}

template <class TSource, class TItem>
void DependentCollectionSingleSelect<TSource, TItem>::onSelectedItemChanged(const Item& old, const Item& now)
{
    if (old)
        old->setIsSelected(false);
    if (now)
        now->setIsSelected(true);
    selectedIndex.set(now ? this->items().indexOf(now) : -1);
}

template <class TSource, class TItem>
DependentCollectionMultiSelect<TSource, TItem>::DependentCollectionMultiSelect(TSource* parent)
    : DependentCollection<TItem>(*parent)
{
    _subscriptions.push_back(this->items().changed.subscribe([this](const auto& change) { onItemsChanged(change); }));
    _subscriptions.push_back(selectedItems.changed.subscribe(&onSelectedChanged));
}

template <class TSource, class TItem>
void DependentCollectionMultiSelect<TSource, TItem>::onItemsChanged(const CollectionChange<Item>& change)
{
    if (change.action == CollectionAction::Move)
        return;
    for (const Item& item : change.oldItems)
        if (selectedItems.remove(item) && change.action == CollectionAction::Replace)
            selectedItems.add(change.newItems.front());
}

template <class TSource, class TItem>
void DependentCollectionMultiSelect<TSource, TItem>::onSelectedChanged(const CollectionChange<Item>& change)
{
    if (change.action == CollectionAction::Move)
        return;
    for (const Item& item : change.oldItems)
        item->setIsSelected(false);
    for (const Item& item : change.newItems)
        item->setIsSelected(true);
}
