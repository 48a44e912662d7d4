#pragma once

#include <framework/ObservableCollectionX.h>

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
    Q_PROPERTY(int count READ count NOTIFY carriedChanged) // number of dragged items
    Q_PROPERTY(int carriedIndex READ carriedIndex NOTIFY carriedChanged) // index of the item that was pressed
    // Line that shows where the items would be dropped.
    Q_PROPERTY(QRectF gap READ gap NOTIFY placeChanged)

public:
    QPointer<ObservableCollectionBase> items;
    QPointer<ObservableCollectionBase> selectedItems;
    double itemWidth = 1;
    double itemHeight = 1;
    int columns = 1;

    int count() const { return static_cast<int>(_carried.size()); }
    int carriedIndex() const { return _held.row(); }
    QRectF gap() const;

    Q_INVOKABLE void lift(const QPointF& point);
    Q_INVOKABLE void carry(const QPointF& point);
    Q_INVOKABLE void drop();
    Q_INVOKABLE void cancel();
    Q_INVOKABLE bool isCarried(int index) const;

    Q_SIGNAL void carriedChanged();
    Q_SIGNAL void placeChanged();
    // Emitted before and after the order changes, but not if the drag moves nothing.
    Q_SIGNAL void aboutToMove();
    Q_SIGNAL void moved();

private:
    std::vector<int> carriedIndices() const;

    std::vector<QPersistentModelIndex> _carried; // in the order of the list
    QPersistentModelIndex _held;
    int _row = 0;
    int _column = 0; // `columns` means after the last item of the row
};
