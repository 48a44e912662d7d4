#pragma once

#include <framework/Collections.h>
#include <framework/QmlValue.h>
#include <framework/Threads.h>

#include <QAbstractListModel>
#include <unordered_set>

// QML interface of a list: a model with the only role `item`, and the property `count`. Views can also change the list,
// for example when the user selects or drags items. The functions for QML report exceptions instead of throwing them.
class ObservableCollectionBase : public QAbstractListModel {
    Q_OBJECT
    QML_NAMED_ELEMENT(ObservableCollection)
    QML_UNCREATABLE("Belongs to a view model.")
    Q_PROPERTY(int count READ count NOTIFY countChanged)

public:
    enum Role { ItemRole = Qt::UserRole };

    ObservableCollectionBase();

    virtual int count() const = 0;

    int rowCount(const QModelIndex& parent = {}) const override;
    QVariant data(const QModelIndex& index, int role) const override;
    QHash<int, QByteArray> roleNames() const override;

    // Returns null if the index is out of range.
    Q_INVOKABLE QVariant at(int index) const;
    // Returns −1 if no item is equal.
    Q_INVOKABLE int indexOf(const QVariant& item) const noexcept;
    Q_INVOKABLE bool contains(const QVariant& item) const noexcept { return indexOf(item) >= 0; }

    Q_INVOKABLE void add(const QVariant& item) noexcept { insert(count(), item); }
    Q_INVOKABLE void insert(int index, const QVariant& item) noexcept;
    Q_INVOKABLE void remove(const QVariant& item) noexcept;
    Q_INVOKABLE void removeRange(int index, int count) noexcept;
    Q_INVOKABLE void clear() noexcept { removeRange(0, count()); }
    Q_INVOKABLE void move(int oldIndex, int newIndex) noexcept;

    // Adds the items `first` to `last` of `source` that this list does not contain yet. For lists of the selected items
    // of another list, such as the selected pages of a document.
    Q_INVOKABLE void select(ObservableCollectionBase* source, int first, int last) noexcept;
    // Removes the items `first` to `last` of `source` from this list.
    Q_INVOKABLE void deselect(ObservableCollectionBase* source, int first, int last) noexcept;

    Q_SIGNAL void countChanged();

    // Prevents QML from changing the list. For lists whose owner must run further code for each change, such as hooks.
    void makeReadOnlyInQml() { _isReadOnlyInQml = true; }

protected:
    virtual QVariant itemToVariant(int index) const = 0;
    virtual int indexOfVariant(const QVariant& item) const = 0;
    virtual void insertFromQml(int index, const QVariant& item) = 0;
    virtual void removeFromQml(int index, int count) = 0;
    virtual void moveFromQml(int oldIndex, int newIndex) = 0;
    virtual void selectFromQml(const ObservableCollectionBase& source, int first, int last, bool isSelected) = 0;

private:
    template <class F> void changeFromQml(F change) noexcept;

    bool _isReadOnlyInQml = false;
};

enum class CollectionAction { Add, Remove, Replace, Move, Reset };

// Change of a list. `newItems` start at `newIndex` after the change, and `oldItems` started at `oldIndex` before it.
// `Reset` means that the list is empty now.
template <class T> struct CollectionChange {
    CollectionAction action = CollectionAction::Reset;
    int oldIndex = -1;
    std::vector<T> oldItems = {};
    int newIndex = -1;
    std::vector<T> newItems = {};
};

// Observable list that only its owner can change. Changes are reported first to QML, and then to the subscribers of
// `changed`.
template <class T> class ReadOnlyObservableCollection : public ObservableCollectionBase {
public:
    const std::vector<T>& items() const { return _items; }
    int count() const override { return static_cast<int>(_items.size()); }
    bool isEmpty() const { return _items.empty(); }
    const T& at(int index) const
    {
        checkIndex(index, count() - 1);
        return _items[index];
    }
    // Returns −1 if no item is equal.
    int indexOf(const T& item) const
    {
        const auto found = std::ranges::find_if(_items, [&](const T& other) { return isSameValue(other, item); });
        return found == _items.end() ? -1 : static_cast<int>(found - _items.begin());
    }
    bool contains(const T& item) const { return indexOf(item) >= 0; }

    auto begin() const { return _items.begin(); }
    auto end() const { return _items.end(); }

    Event<const CollectionChange<T>&> changed;

protected:
    ReadOnlyObservableCollection() = default;

    static void checkIndex(int index, int last) { Guard::isBetween(index, 0, last, "index"); }

    QVariant itemToVariant(int index) const override { return qml::toVariant(_items[index]); }
    int indexOfVariant(const QVariant& item) const override { return indexOf(qml::fromVariant<T>(item)); }

    std::vector<T> _items;
};

// Observable list. Changing a range of items is reported as one change; an empty range is not reported. While a change
// is being reported to several subscribers of `changed`, further changes throw.
template <class T> class ObservableCollection : public ReadOnlyObservableCollection<T> {
public:
    ObservableCollection() = default;
    explicit ObservableCollection(std::vector<T> items) { this->_items = std::move(items); }

    void add(T item) { insert(this->count(), std::move(item)); }
    void addRange(std::vector<T> items) { insert(this->count(), std::move(items)); }
    // Adds the items that the list does not contain yet. Duplicates in `items` are added once.
    void addRangeIfUnique(const std::vector<T>& items);

    void insert(int index, T item)
    {
        std::vector<T> items;
        items.push_back(std::move(item));
        insert(index, std::move(items));
    }
    void insert(int index, std::vector<T> items);

    // Removes the first equal item. Returns false if there is none.
    bool remove(const T& item);
    T removeAt(int index);
    void removeRange(int index, int count);
    // Removes all `items`. The removal of adjacent items is reported as one change.
    void removeAll(const std::vector<T>& items);
    void clear();

    void replace(int index, T item);
    // `newIndex` is the index of the item after the move.
    void move(int oldIndex, int newIndex);

private:
    void insertFromQml(int index, const QVariant& item) final { insert(index, qml::fromVariant<T>(item)); }
    void removeFromQml(int index, int count) final { removeRange(index, count); }
    void moveFromQml(int oldIndex, int newIndex) final { move(oldIndex, newIndex); }
    void selectFromQml(const ObservableCollectionBase& source, int first, int last, bool isSelected) final;

    void throwIfNotifying() const;
    void notifyChange(CollectionChange<T> change, bool isCountChanged = true);

    int _runningNotifications = 0;
};

// Set that compares its items with `isSameValue`. Uses hashes where possible, because the user can select thousands of
// pages at once.
template <class T> class ItemSet {
public:
    explicit ItemSet(const std::vector<T>& items) : _items(items.begin(), items.end()) { }

    bool contains(const T& item) const
    {
        if constexpr (isHashed)
            return _items.contains(item);
        else
            return std::ranges::any_of(_items, [&](const T& other) { return isSameValue(other, item); });
    }
    // Returns false if the set already contains an equal item.
    bool add(const T& item)
    {
        if (contains(item))
            return false;
        _items.insert(_items.end(), item);
        return true;
    }

private:
    // Floating-point numbers are not hashed, because NaN counts as equal to NaN here.
    static constexpr bool isHashed =
        std::equality_comparable<T> && !std::floating_point<T> && requires(const T& item) { std::hash<T>()(item); };

    std::conditional_t<isHashed, std::unordered_set<T>, std::vector<T>> _items;
};

template <class T> void ObservableCollection<T>::addRangeIfUnique(const std::vector<T>& items)
{
    ItemSet<T> seen(this->_items);
    std::vector<T> added;
    std::ranges::copy_if(items, std::back_inserter(added), [&](const T& item) { return seen.add(item); });
    addRange(std::move(added));
}

template <class T> void ObservableCollection<T>::removeAll(const std::vector<T>& items)
{
    const ItemSet<T> removed(items);
    for (int end = this->count(); end > 0;) {
        int index = end;
        while (index > 0 && removed.contains(this->_items[index - 1]))
            --index;
        removeRange(index, end - index);
        end = index - 1; // skips the item at `index - 1`, which is not to be removed
    }
}

template <class T>
void ObservableCollection<T>::selectFromQml(
    const ObservableCollectionBase& source, int first, int last, bool isSelected)
{
    std::vector<T> items;
    const auto* sameKind = dynamic_cast<const ReadOnlyObservableCollection<T>*>(&source);
    for (int index = first; index <= last; ++index)
        items.push_back(sameKind ? sameKind->at(index) : qml::fromVariant<T>(source.at(index)));
    if (isSelected)
        addRangeIfUnique(items);
    else
        removeAll(items);
}

template <class T> void ObservableCollection<T>::insert(int index, std::vector<T> items)
{
    this->checkIndex(index, this->count());
    if (items.empty())
        return;
    throwIfNotifying();
    CollectionChange<T> change{.action = CollectionAction::Add, .newIndex = index, .newItems = std::move(items)};
    this->beginInsertRows({}, index, index + static_cast<int>(change.newItems.size()) - 1);
    this->_items.insert(this->_items.begin() + index, change.newItems.begin(), change.newItems.end());
    this->endInsertRows();
    notifyChange(std::move(change));
}

template <class T> bool ObservableCollection<T>::remove(const T& item)
{
    const int index = this->indexOf(item);
    if (index >= 0)
        removeRange(index, 1);
    return index >= 0;
}

template <class T> T ObservableCollection<T>::removeAt(int index)
{
    T item = this->at(index);
    removeRange(index, 1);
    return item;
}

template <class T> void ObservableCollection<T>::removeRange(int index, int count)
{
    Guard::isNotNegative(count, "count");
    this->checkIndex(index, this->count() - count);
    if (count == 0)
        return;
    throwIfNotifying();
    const auto first = this->_items.begin() + index;
    // `change` keeps the removed items alive until the views have handled the removal.
    CollectionChange<T> change{
        .action = CollectionAction::Remove, .oldIndex = index, .oldItems = {first, first + count}};
    this->beginRemoveRows({}, index, index + count - 1);
    this->_items.erase(first, first + count);
    this->endRemoveRows();
    notifyChange(std::move(change));
}

template <class T> void ObservableCollection<T>::clear()
{
    if (this->isEmpty())
        return;
    throwIfNotifying();
    CollectionChange<T> change{.action = CollectionAction::Reset, .oldIndex = 0};
    this->beginResetModel();
    change.oldItems.swap(this->_items);
    this->endResetModel();
    notifyChange(std::move(change));
}

template <class T> void ObservableCollection<T>::replace(int index, T item)
{
    throwIfNotifying();
    CollectionChange<T> change{.action = CollectionAction::Replace, .oldIndex = index, .newIndex = index};
    change.oldItems.push_back(this->at(index));
    change.newItems.push_back(item);
    this->_items[index] = std::move(item);
    Q_EMIT this->dataChanged(this->index(index), this->index(index), {ObservableCollectionBase::ItemRole});
    notifyChange(std::move(change), false);
}

template <class T> void ObservableCollection<T>::move(int oldIndex, int newIndex)
{
    this->checkIndex(oldIndex, this->count() - 1);
    this->checkIndex(newIndex, this->count() - 1);
    if (oldIndex == newIndex)
        return;
    throwIfNotifying();
    CollectionChange<T> change{.action = CollectionAction::Move, .oldIndex = oldIndex, .newIndex = newIndex};
    change.oldItems = change.newItems = {this->_items[oldIndex]};
    // beginMoveRows expects the target row as counted before the move.
    this->beginMoveRows({}, oldIndex, oldIndex, {}, newIndex > oldIndex ? newIndex + 1 : newIndex);
    moveItem(this->_items, oldIndex, newIndex);
    this->endMoveRows();
    notifyChange(std::move(change), false);
}

template <class T> void ObservableCollection<T>::throwIfNotifying() const
{
    Q_ASSERT(isOnUiThread());
    Guard::isValid(_runningNotifications == 0 || this->changed.count() < 2,
        QStringLiteral("The list cannot be changed while another change is being reported."));
}

template <class T> void ObservableCollection<T>::notifyChange(CollectionChange<T> change, bool isCountChanged)
{
    struct ScopedIncrement {
        int& running;
        explicit ScopedIncrement(int& counter) : running(counter) { ++running; }
        ~ScopedIncrement() { --running; }
    } const increment(_runningNotifications);
    if (isCountChanged)
        Q_EMIT this->countChanged();
    this->changed(change);
}

// Declares a list of a view model that is also available in QML: LIST(QString, names).
// clang-format off
#define LIST(Type, name)                                                                                               \
    Q_PROPERTY(ObservableCollectionBase* name READ name##InQml CONSTANT)                                               \
public:                                                                                                                \
    ObservableCollection<Type> name;                                                                                   \
private:                                                                                                               \
    ObservableCollectionBase* name##InQml() { return &name; }
// clang-format on
