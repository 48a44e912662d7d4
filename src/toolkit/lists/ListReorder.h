#pragma once

#include <framework/ObservableCollection.h>

#include <QPointer>
#include <QRectF>

// Reorders a list or grid by dragging. If the dragged item is selected, all selected items move with it. Points are in
// the coordinates of the list's content.
class ListReorder : public QObject {
    Q_OBJECT
    QML_ELEMENT
    Q_PROPERTY(ObservableCollectionBase* items MEMBER items)
    Q_PROPERTY(ObservableCollectionBase* selectedItems MEMBER selectedItems)
    Q_PROPERTY(double itemWidth MEMBER itemWidth)
    Q_PROPERTY(double itemHeight MEMBER itemHeight)
    Q_PROPERTY(int columns MEMBER columns)
    Q_PROPERTY(int count READ count NOTIFY dragChanged) // number of dragged items
    Q_PROPERTY(int pressedIndex READ pressedIndex NOTIFY dragChanged) // index of the item that was pressed
    // Drop indicator: a line where the items would be inserted.
    Q_PROPERTY(QRectF gap READ gap NOTIFY dropPositionChanged)

public:
    QPointer<ObservableCollectionBase> items;
    QPointer<ObservableCollectionBase> selectedItems;
    double itemWidth = 1;
    double itemHeight = 1;
    int columns = 1;

    int count() const { return static_cast<int>(_draggedItems.size()); }
    int pressedIndex() const { return _pressedItem.row(); }
    QRectF gap() const;

    Q_INVOKABLE void beginDrag(const QPointF& point);
    Q_INVOKABLE void dragTo(const QPointF& point);
    Q_INVOKABLE void drop();
    Q_INVOKABLE void cancel();
    Q_INVOKABLE bool isDragged(int index) const;

    Q_SIGNAL void dragChanged();
    Q_SIGNAL void dropPositionChanged();
    // Emitted before and after the order changes, but not if the drag moves nothing.
    Q_SIGNAL void aboutToMove();
    Q_SIGNAL void moved();

private:
    std::vector<int> draggedIndices() const;

    std::vector<QPersistentModelIndex> _draggedItems; // in the order of the list
    QPersistentModelIndex _pressedItem;
    int _row = 0;
    int _column = 0; // column before which the items would be dropped; equals `columns` at the end of a full row
};
