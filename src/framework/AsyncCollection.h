#pragma once

#include <framework/AsyncLock.h>
#include <framework/AsyncReadWriteLock.h>
#include <framework/ObservableCollection.h>

// List that several coroutines can change at the same time. Each function that returns a task locks the list while it
// runs, so that the others cannot see or disturb an unfinished change. For each added or removed item, the function
// runs a hook, and waits for it. Views bind to `items()`.
//
// Do not await these functions in a hook, or while keeping the result of read() or write(), because that can cause a
// deadlock.
template <class T> class AsyncCollection {
public:
    using Hook = std::function<Task<>(T)>;
    using Predicate = std::function<bool(const T&)>;

    // List with its lock, which is released when this object is destroyed.
    template <class List> struct Locked {
        List& items;
        ScopedRelease lock;
    };

    explicit AsyncCollection(Hook onItemAdded, Hook onItemRemoved = {}) : AsyncCollection()
    {
        _onItemAdded = std::move(onItemAdded);
        _onItemRemoved = std::move(onItemRemoved);
    }
    AsyncCollection(const AsyncCollection&) = delete;
    AsyncCollection& operator=(const AsyncCollection&) = delete;
    virtual ~AsyncCollection() = default;

    // These functions do not wait for the lock.
    ReadOnlyObservableCollection<T>& items() { return _items; }
    const ReadOnlyObservableCollection<T>& items() const { return _items; }
    int count() const { return _items.count(); }
    const T& at(int index) const { return _items.at(index); }
    auto begin() const { return _items.begin(); }
    auto end() const { return _items.end(); }

    // Lock the list until the result is destroyed. Changes made through write() do not run the hooks.
    Task<Locked<const ReadOnlyObservableCollection<T>>> read();
    Task<Locked<ObservableCollection<T>>> write();

    Task<std::vector<T>> find(Predicate predicate);
    Task<bool> exists(T item);
    // Returns the only item that matches the predicate, or no value. Throws if several items match.
    Task<std::optional<T>> singleOrDefault(Predicate predicate);
    Task<bool> any(Predicate predicate);

    // Add one or more items. Each item is added after the hook of the previous one has finished.
    Task<> add(T item) { return add(single(std::move(item))); }
    Task<> add(std::vector<T> items);
    // Returns false if the list already contains an equal item.
    Task<bool> addUnique(T item);
    Task<> insert(int index, T item) { return insert(index, single(std::move(item))); }
    Task<> insert(int index, std::vector<T> items);

    // Removes the first equal item. Returns false if there is none.
    Task<bool> remove(T item);
    Task<T> removeAt(int index);
    // Removes the items one by one. If the range exceeds the list, removes the items up to its end, and then throws.
    Task<> removeRange(int index, int count);
    Task<> clear() { return reset({}); }
    // Clears the list, then adds the new items.
    Task<> reset(std::vector<T> newItems);

    // `newIndex` is the index of the item after the move. No hook runs.
    Task<> move(int oldIndex, int newIndex);
    Task<> moveItem(T item, int newIndex);
    Task<> replace(int index, T newItem);

    // Optional lock for callers that combine several operations. The functions of the list do not lock it.
    AsyncLock locker;

protected:
    // QML must not change the list, because it would bypass the lock and the hooks.
    AsyncCollection() { _items.makeReadOnlyInQml(); }

    virtual Task<> onItemAdded(T item) { return _onItemAdded ? _onItemAdded(std::move(item)) : completedTask(); }
    virtual Task<> onItemRemoved(T item) { return _onItemRemoved ? _onItemRemoved(std::move(item)) : completedTask(); }

    // For several changes under one lock. The caller must have locked `internalLocker` for writing.
    Task<> clearUnlocked();
    Task<T> removeUnlocked(int index);
    Task<> addUnlocked(std::vector<T> items) { return insertUnlocked(count(), std::move(items)); }

    AsyncReadWriteLock internalLocker;

private:
    static std::vector<T> single(T item)
    {
        std::vector<T> items;
        items.push_back(std::move(item));
        return items;
    }
    Task<> insertUnlocked(int index, std::vector<T> items);

    ObservableCollection<T> _items;
    Hook _onItemAdded;
    Hook _onItemRemoved;
};

template <class T> auto AsyncCollection<T>::read() -> Task<Locked<const ReadOnlyObservableCollection<T>>>
{
    auto lock = co_await internalLocker.lockRead();
    co_return Locked<const ReadOnlyObservableCollection<T>>{_items, std::move(lock)};
}

template <class T> auto AsyncCollection<T>::write() -> Task<Locked<ObservableCollection<T>>>
{
    auto lock = co_await internalLocker.lockWrite();
    co_return Locked<ObservableCollection<T>>{_items, std::move(lock)};
}

template <class T> Task<std::vector<T>> AsyncCollection<T>::find(Predicate predicate)
{
    const auto lock = co_await internalLocker.lockRead();
    std::vector<T> found;
    std::ranges::copy_if(_items, std::back_inserter(found), predicate);
    co_return found;
}

template <class T> Task<bool> AsyncCollection<T>::exists(T item)
{
    const auto lock = co_await internalLocker.lockRead();
    co_return _items.contains(item);
}

template <class T> Task<std::optional<T>> AsyncCollection<T>::singleOrDefault(Predicate predicate)
{
    const auto found = co_await find(std::move(predicate));
    Guard::isValid(found.size() < 2, QStringLiteral("The list contains more than one matching item."));
    co_return found.empty() ? std::nullopt : std::optional(found.front());
}

template <class T> Task<bool> AsyncCollection<T>::any(Predicate predicate)
{
    const auto lock = co_await internalLocker.lockRead();
    co_return std::ranges::any_of(_items, predicate);
}

template <class T> Task<> AsyncCollection<T>::add(std::vector<T> items)
{
    const auto lock = co_await internalLocker.lockWrite();
    co_await addUnlocked(std::move(items));
}

template <class T> Task<bool> AsyncCollection<T>::addUnique(T item)
{
    const auto lock = co_await internalLocker.lockWrite();
    if (_items.contains(item))
        co_return false;
    co_await addUnlocked(single(std::move(item)));
    co_return true;
}

template <class T> Task<> AsyncCollection<T>::insert(int index, std::vector<T> items)
{
    const auto lock = co_await internalLocker.lockWrite();
    co_await insertUnlocked(index, std::move(items));
}

template <class T> Task<bool> AsyncCollection<T>::remove(T item)
{
    const auto lock = co_await internalLocker.lockWrite();
    if (!_items.remove(item))
        co_return false;
    co_await onItemRemoved(std::move(item));
    co_return true;
}

template <class T> Task<T> AsyncCollection<T>::removeAt(int index)
{
    const auto lock = co_await internalLocker.lockWrite();
    co_return co_await removeUnlocked(index);
}

template <class T> Task<> AsyncCollection<T>::removeRange(int index, int count)
{
    Guard::isPositive(count, "count");
    const auto lock = co_await internalLocker.lockWrite();
    for (; count > 0; --count)
        co_await removeUnlocked(index);
}

template <class T> Task<> AsyncCollection<T>::reset(std::vector<T> newItems)
{
    const auto lock = co_await internalLocker.lockWrite();
    co_await clearUnlocked();
    co_await addUnlocked(std::move(newItems));
}

template <class T> Task<> AsyncCollection<T>::move(int oldIndex, int newIndex)
{
    const auto lock = co_await internalLocker.lockWrite();
    _items.move(oldIndex, newIndex);
}

template <class T> Task<> AsyncCollection<T>::moveItem(T item, int newIndex)
{
    const auto lock = co_await internalLocker.lockWrite();
    _items.move(_items.indexOf(item), newIndex);
}

template <class T> Task<> AsyncCollection<T>::replace(int index, T newItem)
{
    const auto lock = co_await internalLocker.lockWrite();
    T oldItem = at(index);
    _items.replace(index, newItem);
    std::vector<Task<>> hooks;
    hooks.push_back(onItemRemoved(std::move(oldItem)));
    hooks.push_back(onItemAdded(std::move(newItem)));
    co_await all(std::move(hooks));
}

template <class T> Task<> AsyncCollection<T>::clearUnlocked()
{
    const auto removed = _items.items();
    _items.clear();
    std::vector<Task<>> hooks;
    for (const T& item : removed)
        hooks.push_back(onItemRemoved(item));
    co_await all(std::move(hooks));
}

template <class T> Task<T> AsyncCollection<T>::removeUnlocked(int index)
{
    T item = _items.removeAt(index);
    co_await onItemRemoved(item);
    co_return item;
}

template <class T> Task<> AsyncCollection<T>::insertUnlocked(int index, std::vector<T> items)
{
    for (T& item : items) {
        _items.insert(index++, item);
        co_await onItemAdded(std::move(item));
    }
}
