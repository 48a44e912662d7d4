#pragma once

#include <framework/ObservableCollectionX.h>

#include <QPointer>
#include <QRectF>

// What a drag does to a list whose items lie in rows from left to right: the item under the hand is carried to another
// place, and with it all selected ones if it is one of them. Points are those of the list's content.
class ListReorder : public QObject {
    Q_OBJECT
    QML_ELEMENT
    Q_PROPERTY(ObservableCollectionBase* items MEMBER items)
    Q_PROPERTY(ObservableCollectionBase* selectedItems MEMBER selectedItems)
    Q_PROPERTY(double itemWidth MEMBER itemWidth)
    Q_PROPERTY(double itemHeight MEMBER itemHeight)
    Q_PROPERTY(int columns MEMBER columns)
    Q_PROPERTY(int count READ count NOTIFY carriedChanged) // of carried items
    Q_PROPERTY(int carriedIndex READ carriedIndex NOTIFY carriedChanged) // of the one under the hand
    // Between which items they would land.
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
    // Around the change of the list; nothing is told of a drag that moves nothing.
    Q_SIGNAL void aboutToMove();
    Q_SIGNAL void moved();

private:
    std::vector<int> carriedIndices() const;

    std::vector<QPersistentModelIndex> _carried; // in the order of the list
    QPersistentModelIndex _held;
    int _row = 0;
    int _column = 0; // up to `columns`: behind the last one of the row
};
