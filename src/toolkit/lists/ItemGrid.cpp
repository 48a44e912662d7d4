#include <toolkit/lists/ItemGrid.h>

#include <cmath>
#include <QKeyEvent>
#include <QQmlInfo>

ItemGrid::ItemGrid(QQuickItem* parent) : QQuickItem(parent)
{
    setFlag(ItemIsFocusScope);
    connect(this, &ItemGrid::changed, this, &ItemGrid::polish);
}

ItemGrid::~ItemGrid()
{
    for (Cell& cell : _cells)
        delete cell.shown; // the delegate must be deleted before `keptObject`, which it shows
}

void ItemGrid::setItems(ObservableCollectionBase* items)
{
    if (items == _items)
        return;
    if (_items)
        _items->disconnect(this);
    clear();
    _items = items;
    if (items) {
        for (const char* signal : {SIGNAL(rowsInserted(QModelIndex, int, int)),
                 SIGNAL(rowsRemoved(QModelIndex, int, int)), SIGNAL(rowsMoved(QModelIndex, int, int, QModelIndex, int)),
                 SIGNAL(dataChanged(QModelIndex, QModelIndex)), SIGNAL(modelReset())})
            connect(items, signal, this, SLOT(onItemsChanged()));
    }
    onItemsChanged();
    Q_EMIT changed();
}

void ItemGrid::setDelegate(QQmlComponent* delegate)
{
    if (delegate == _delegate)
        return;
    clear();
    _delegate = delegate;
    Q_EMIT changed();
}

void ItemGrid::onItemsChanged()
{
    _haveItemsChanged = true;
    polish();
    Q_EMIT countChanged();
}

QQuickItem* ItemGrid::itemAtIndex(int index) const
{
    const auto found = std::ranges::find_if(
        _cells, [&](const Cell& cell) { return cell.modelIndex.isValid() && cell.modelIndex.row() == index; });
    return found == _cells.end() ? nullptr : found->shown;
}

void ItemGrid::updatePolish()
{
    if (!_delegate || _columns < 1 || _itemHeight <= 0)
        return;
    const int first = std::clamp(static_cast<int>(std::floor(_offset / _itemHeight)) * _columns, 0, count());
    const int last =
        std::clamp(static_cast<int>(std::ceil((_offset + _visibleHeight) / _itemHeight)) * _columns, first, count());
    std::vector<Cell*> visible(std::size_t(last - first));
    std::vector<Cell*> free;
    for (Cell& cell : _cells) {
        const int row = cell.modelIndex.isValid() ? cell.modelIndex.row() : -1;
        if (row >= first && row < last)
            visible[std::size_t(row - first)] = &cell;
        else
            free.push_back(&cell);
    }
    for (int index = first; index < last; ++index) {
        Cell*& cell = visible[std::size_t(index - first)];
        if (!cell && !free.empty()) {
            cell = free.back();
            free.pop_back();
            cell->shown->setFocus(false); // the focus belonged to the previous item
        }
        show(cell ? *cell : _cells.emplace_back(), index);
    }
    for (Cell* cell : free) {
        cell->modelIndex = QPersistentModelIndex();
        cell->shown->setVisible(false);
    }
    // Keeps up to two rows of hidden delegates, because scrolling by half a row may show two more rows than before.
    // Keeps none after the list has changed, because they may keep a removed item alive, which may have a file open.
    const std::size_t kept = std::exchange(_haveItemsChanged, false) ? 0 : std::size_t(2 * _columns);
    for (std::size_t spare = free.size(); spare > kept; --spare) {
        const auto found = std::ranges::find_if(_cells, [](const Cell& cell) { return !cell.modelIndex.isValid(); });
        drop(*found);
        _cells.erase(found);
    }
    if (hasActiveFocus() || _startIndex.isValid())
        focusItem(Qt::OtherFocusReason);
}

void ItemGrid::show(Cell& cell, int index)
{
    const QVariant item = _items->at(index);
    const auto* const object = qobject_cast<NotifyBase*>(item.value<QObject*>());
    const auto before = std::exchange(cell.keptObject, object ? object->weak_from_this().lock() : nullptr);
    cell.modelIndex = _items->index(index);
    if (!cell.shown) {
        auto* const made = _delegate->createWithInitialProperties(
            {{QStringLiteral("index"), index}, {QStringLiteral("item"), item}}, _delegate->creationContext());
        cell.shown = qobject_cast<QQuickItem*>(made);
        if (!cell.shown) {
            qmlWarning(this) << _delegate->errorString();
            delete made;
            cell.shown = new QQuickItem;
        }
        cell.shown->setParent(this);
        cell.shown->setParentItem(this);
    } else {
        cell.shown->setProperty("item", item);
        cell.shown->setProperty("index", index);
    }
    const int row = index / _columns;
    cell.shown->setPosition({index % _columns * _itemWidth, row * _itemHeight});
    cell.shown->setVisible(true);
}

// Deletes the delegate later, because this may be called by a button in the delegate.
void ItemGrid::drop(Cell& cell)
{
    if (!cell.shown)
        return;
    cell.shown->setVisible(false);
    connect(cell.shown, &QObject::destroyed, [keptObject = cell.keptObject] { });
    cell.shown->deleteLater();
    cell = {};
}

void ItemGrid::clear()
{
    for (Cell& cell : _cells)
        drop(cell);
    _cells.clear();
}

void ItemGrid::keyPressEvent(QKeyEvent* event)
{
    const auto focused = std::ranges::find_if(
        _cells, [](const Cell& cell) { return cell.modelIndex.isValid() && cell.shown->hasFocus(); });
    if (focused == _cells.end())
        return event->ignore();
    const int from = focused->modelIndex.row();
    if (event->key() == Qt::Key_Menu || event->keyCombination() == (Qt::SHIFT | Qt::Key_F10))
        return menuRequested(from);
    const int last = count() - 1;
    const int screen = std::max(1, static_cast<int>(_visibleHeight / _itemHeight)) * _columns;
    const int targets[][2] = {{Qt::Key_Left, from - 1}, {Qt::Key_Right, from + 1}, {Qt::Key_Up, from - _columns},
        {Qt::Key_Down, from + _columns}, {Qt::Key_PageUp, std::max(0, from - screen)},
        {Qt::Key_PageDown, std::min(last, from + screen)}, {Qt::Key_Home, 0}, {Qt::Key_End, last}};
    const auto* const target = std::ranges::find(targets, event->key(), [](const auto& row) { return row[0]; });
    const int next = target == std::end(targets) ? -1 : (*target)[1];
    if (next < 0 || next >= count())
        return event->ignore();
    _startIndex = QPersistentModelIndex();
    Q_EMIT movedTo(next);
    updatePolish();
    if (auto* const shown = itemAtIndex(next))
        shown->forceActiveFocus(Qt::TabFocusReason);
}

void ItemGrid::focusInEvent(QFocusEvent* event)
{
    QQuickItem::focusInEvent(event);
    focusItem(event->reason());
}

void ItemGrid::beginAt(int index)
{
    _startIndex = _items->index(index);
    polish();
}

// Chooses the item for the arrow keys: the one that was passed to `beginAt`, the previous one, or the first visible
// one.
void ItemGrid::focusItem(Qt::FocusReason reason)
{
    if (auto* const wanted = _startIndex.isValid() ? itemAtIndex(_startIndex.row()) : nullptr) {
        _startIndex = QPersistentModelIndex();
        return wanted->setFocus(true, reason);
    }
    const bool hasFocused = std::ranges::any_of(
        _cells, [](const Cell& cell) { return cell.modelIndex.isValid() && cell.shown->hasFocus(); });
    const int first = static_cast<int>(std::ceil(_offset / _itemHeight)) * _columns;
    if (auto* const shown = hasFocused ? nullptr : itemAtIndex(first))
        shown->setFocus(true, reason);
}
