#pragma once

#include <framework/ObservableCollection.h>

#include <QPointer>

// Changes the selection of a list. The selection is the collection `selectedItems` itself, in the order in which the
// items were selected. Items that are removed from the list are also removed from the selection.
class ListSelection : public QObject {
    Q_OBJECT
    QML_ELEMENT
    Q_PROPERTY(ObservableCollectionBase* items READ items WRITE setItems NOTIFY itemsChanged)
    // Null if nothing can be selected in the list.
    Q_PROPERTY(ObservableCollectionBase* selectedItems READ selectedItems WRITE setSelectedItems NOTIFY changed)
    // Whether several items can be selected. Otherwise, selecting an item deselects the previous one.
    Q_PROPERTY(bool isMultiple MEMBER isMultiple)
    // Whether the user cannot deselect the last selected item. It can still be removed from the list.
    Q_PROPERTY(bool isNeverEmpty MEMBER isNeverEmpty)
    Q_PROPERTY(int count READ count NOTIFY changed)

public:
    ObservableCollectionBase* items() const { return _items; }
    void setItems(ObservableCollectionBase* items);
    ObservableCollectionBase* selectedItems() const { return _selectedItems; }
    void setSelectedItems(ObservableCollectionBase* selectedItems);
    int count() const { return _selectedItems ? _selectedItems->count() : 0; }

    bool isMultiple = false;
    bool isNeverEmpty = false;

    Q_INVOKABLE bool contains(const QVariant& item) const { return _selectedItems && _selectedItems->contains(item); }
    // Selects or deselects an item. With Shift, selects the range from the previously pressed item to this one.
    Q_INVOKABLE void press(int index);
    void press(int index, Qt::KeyboardModifiers modifiers);
    // The two indices may be in any order.
    Q_INVOKABLE void selectRange(int one, int other, bool isSelected = true);
    Q_INVOKABLE void selectAll();
    Q_INVOKABLE void selectNone();
    Q_INVOKABLE void invert();

    Q_SIGNAL void itemsChanged();
    Q_SIGNAL void changed();

private:
    bool isUsable() const { return _items && _selectedItems; }

    QPointer<ObservableCollectionBase> _items;
    QPointer<ObservableCollectionBase> _selectedItems;
    QPersistentModelIndex _lastPressed;
};
