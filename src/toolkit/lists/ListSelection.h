#pragma once

#include <framework/ObservableCollectionX.h>

#include <QPointer>

// What is selected in a list, and how the user changes it. The selection is the bound collection itself, in the order
// in which the items were selected; nothing here keeps a copy. An item that leaves the list leaves the selection, too.
class ListSelection : public QObject {
    Q_OBJECT
    QML_ELEMENT
    Q_PROPERTY(ObservableCollectionBase* items READ items WRITE setItems NOTIFY itemsChanged)
    // Null where nothing is selected.
    Q_PROPERTY(ObservableCollectionBase* selectedItems READ selectedItems WRITE setSelectedItems NOTIFY changed)
    // A press selects or unselects its item; otherwise it selects that one instead of the others.
    Q_PROPERTY(bool isMultiple MEMBER isMultiple)
    // The user cannot unselect the last item. It still may be deleted.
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
    // With the Shift key, everything from the item pressed before follows this one.
    Q_INVOKABLE void press(int index);
    void press(int index, Qt::KeyboardModifiers modifiers);
    // In any order.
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
