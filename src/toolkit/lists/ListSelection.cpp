#include <toolkit/lists/ListSelection.h>

#include <QGuiApplication>

void ListSelection::setItems(ObservableCollectionBase* items)
{
    if (items == _items)
        return;
    if (_items)
        _items->disconnect(this);
    _items = items;
    _lastPressed = QPersistentModelIndex();
    if (items) {
        const auto deselectRemoved = [this](int first, int last) {
            if (_selectedItems && _selectedItems->count() > 0)
                _selectedItems->deselect(_items, first, last);
        };
        connect(items, &QAbstractItemModel::rowsAboutToBeRemoved, this,
            [deselectRemoved](const QModelIndex&, int first, int last) { deselectRemoved(first, last); });
        connect(items, &QAbstractItemModel::modelAboutToBeReset, this,
            [this, deselectRemoved] { deselectRemoved(0, _items->count() - 1); });
    }
    Q_EMIT itemsChanged();
}

void ListSelection::setSelectedItems(ObservableCollectionBase* selectedItems)
{
    if (selectedItems == _selectedItems)
        return;
    if (_selectedItems)
        _selectedItems->disconnect(this);
    _selectedItems = selectedItems;
    if (selectedItems) {
        connect(selectedItems, &QAbstractItemModel::rowsInserted, this, &ListSelection::changed);
        connect(selectedItems, &QAbstractItemModel::rowsRemoved, this, &ListSelection::changed);
        connect(selectedItems, &QAbstractItemModel::dataChanged, this, &ListSelection::changed);
        connect(selectedItems, &QAbstractItemModel::modelReset, this, &ListSelection::changed);
    }
    Q_EMIT changed();
}

void ListSelection::press(int index)
{
    press(index, QGuiApplication::keyboardModifiers());
}

void ListSelection::press(int index, Qt::KeyboardModifiers modifiers)
{
    if (!isUsable() || index < 0 || index >= _items->count())
        return;
    const int from = _lastPressed.row();
    _lastPressed = _items->index(index);
    const bool wasSelected = contains(_items->at(index));
    if (isMultiple && modifiers.testFlag(Qt::ShiftModifier) && from >= 0)
        return selectRange(from, index);
    if (wasSelected && isNeverEmpty && count() == 1)
        return;
    if (wasSelected)
        return selectRange(index, index, false);
    _selectedItems->add(_items->at(index));
    if (!isMultiple)
        _selectedItems->removeRange(0, count() - 1);
}

void ListSelection::selectRange(int one, int other, bool isSelected)
{
    if (!isUsable())
        return;
    const auto [first, last] = std::minmax(one, other);
    if (isSelected)
        _selectedItems->select(_items, first, last);
    else
        _selectedItems->deselect(_items, first, last);
}

void ListSelection::selectAll()
{
    selectRange(0, _items ? _items->count() - 1 : -1);
}

void ListSelection::selectNone()
{
    if (_selectedItems)
        _selectedItems->clear();
}

void ListSelection::invert()
{
    const int former = count();
    selectAll(); // appends the items that were not selected
    if (former > 0)
        _selectedItems->removeRange(0, former);
}
