#include <toolkit/lists/ListReorder.h>

#include <cmath>

QRectF ListReorder::gap() const
{
    constexpr double thickness = 4;
    if (columns == 1)
        return {0, _row * itemHeight - thickness / 2, itemWidth, thickness};
    return {_column * itemWidth - thickness / 2, _row * itemHeight, thickness, itemHeight};
}

void ListReorder::beginDrag(const QPointF& point)
{
    const int column = static_cast<int>(std::floor(point.x() / itemWidth));
    const int index = static_cast<int>(std::floor(point.y() / itemHeight)) * columns + column;
    if (!items || column < 0 || column >= columns || index < 0 || index >= items->count())
        return;
    _pressedItem = items->index(index);
    _draggedItems = {_pressedItem};
    if (selectedItems && selectedItems->contains(items->at(index))) {
        _draggedItems.clear();
        for (int other = 0; other < items->count(); ++other)
            if (other == index || selectedItems->contains(items->at(other)))
                _draggedItems.emplace_back(items->index(other));
    }
    Q_EMIT dragChanged();
    dragTo(point);
}

void ListReorder::dragTo(const QPointF& point)
{
    if (_draggedItems.empty())
        return;
    const int itemCount = items->count();
    const int rows = (itemCount + columns - 1) / columns;
    if (columns == 1) {
        _row = std::clamp(static_cast<int>(std::lround(point.y() / itemHeight)), 0, rows);
    } else {
        _row = std::clamp(static_cast<int>(std::floor(point.y() / itemHeight)), 0, rows - 1);
        const int last = std::min(columns, itemCount - _row * columns);
        _column = std::clamp(static_cast<int>(std::lround(point.x() / itemWidth)), 0, last);
    }
    Q_EMIT dropPositionChanged();
}

void ListReorder::drop()
{
    const auto dragged = draggedIndices();
    const int place = std::min(_row * columns + _column, items ? items->count() : 0);
    cancel();
    const auto after = std::ranges::lower_bound(dragged, place);
    const int before = static_cast<int>(after - dragged.begin());
    const int first = place - before; // new index of the first dragged item
    const auto isUnmoved = [&, next = first](int index) mutable { return index == next++; };
    if (std::ranges::all_of(dragged, isUnmoved))
        return;
    Q_EMIT aboutToMove();
    for (int i = before - 1; i >= 0; --i)
        items->move(dragged[i], first + i);
    for (int i = before; i < static_cast<int>(dragged.size()); ++i)
        items->move(dragged[i], first + i);
    Q_EMIT moved();
}

void ListReorder::cancel()
{
    _draggedItems.clear();
    _pressedItem = QPersistentModelIndex();
    _row = _column = 0;
    Q_EMIT dragChanged();
}

bool ListReorder::isDragged(int index) const
{
    return std::ranges::any_of(_draggedItems, [&](const auto& dragged) { return dragged.row() == index; });
}

std::vector<int> ListReorder::draggedIndices() const
{
    std::vector<int> indices;
    for (const auto& dragged : _draggedItems)
        if (dragged.isValid()) // it may have been removed during the drag
            indices.push_back(dragged.row());
    std::ranges::sort(indices);
    return indices;
}
