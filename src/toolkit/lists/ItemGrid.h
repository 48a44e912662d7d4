#pragma once

#include <framework/ObservableCollection.h>

#include <deque>
#include <QPersistentModelIndex>
#include <QQmlComponent>
#include <QQuickItem>

// Content of a list or grid, which is filled row by row. Only visible items have delegates, which are recycled during
// scrolling. Each delegate gets the properties `index` and `item`.
class ItemGrid : public QQuickItem {
    Q_OBJECT
    QML_ELEMENT
    Q_CLASSINFO("DefaultProperty", "delegate")
    Q_PROPERTY(ObservableCollectionBase* items READ items WRITE setItems NOTIFY changed)
    Q_PROPERTY(QQmlComponent* delegate MEMBER _delegate WRITE setDelegate NOTIFY changed)
    Q_PROPERTY(double itemWidth MEMBER _itemWidth NOTIFY changed)
    Q_PROPERTY(double itemHeight MEMBER _itemHeight NOTIFY changed)
    Q_PROPERTY(int columns MEMBER _columns NOTIFY changed)
    Q_PROPERTY(double offset MEMBER _offset NOTIFY changed) // scroll position
    Q_PROPERTY(double visibleHeight MEMBER _visibleHeight NOTIFY changed)
    Q_PROPERTY(int count READ count NOTIFY countChanged)

public:
    explicit ItemGrid(QQuickItem* parent = nullptr);
    ~ItemGrid() override;

    ObservableCollectionBase* items() const { return _items; }
    void setItems(ObservableCollectionBase* items);
    void setDelegate(QQmlComponent* delegate);
    int count() const { return _items ? _items->count() : 0; }

    // Returns null for an item that is not visible.
    Q_INVOKABLE QQuickItem* itemAtIndex(int index) const;
    // Gives the focus within the grid to this item as soon as it is visible, so that the arrow keys begin there.
    Q_INVOKABLE void beginAt(int index);

    Q_SIGNAL void changed();
    Q_SIGNAL void countChanged();
    // The arrow keys have moved to this item, which must be scrolled into view.
    Q_SIGNAL void movedTo(int index);
    // The menu key or Shift+F10 was pressed on this item.
    Q_SIGNAL void menuRequested(int index);

protected:
    void updatePolish() override;
    void keyPressEvent(QKeyEvent* event) override;
    void focusInEvent(QFocusEvent* event) override;

private:
    struct Cell {
        QQuickItem* shown = nullptr;
        QPersistentModelIndex modelIndex;
        std::shared_ptr<const QObject> keptObject; // keeps the object alive while it is visible
    };

    Q_SLOT void onItemsChanged();
    void show(Cell& cell, int index);
    static void drop(Cell& cell);
    void clear();
    void focusItem(Qt::FocusReason reason);

    QPointer<ObservableCollectionBase> _items;
    QPointer<QQmlComponent> _delegate;
    double _itemWidth = 1;
    double _itemHeight = 1;
    int _columns = 1;
    double _offset = 0;
    double _visibleHeight = 0;
    bool _haveItemsChanged = false;
    QPersistentModelIndex _startIndex;
    std::deque<Cell> _cells; // including hidden ones that can be recycled
};
