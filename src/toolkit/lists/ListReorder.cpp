#include <toolkit/lists/ListReorder.h>

#include <cmath>

QRectF ListReorder::gap() const
{
    constexpr double thickness = 4;
    if (columns == 1)
        return {0, _row * itemHeight - thickness / 2, itemWidth, thickness};
    return {_column * itemWidth - thickness / 2, _row * itemHeight, thickness, itemHeight};
}

void ListReorder::lift(const QPointF& point)
{
    const int column = static_cast<int>(std::floor(point.x() / itemWidth));
    const int index = static_cast<int>(std::floor(point.y() / itemHeight)) * columns + column;
    if (!items || column < 0 || column >= columns || index < 0 || index >= items->count())
        return;
    _held = items->index(index);
    _carried = {_held};
    if (selectedItems && selectedItems->contains(items->at(index))) {
        _carried.clear();
        for (int other = 0; other < items->count(); ++other)
            if (other == index || selectedItems->contains(items->at(other)))
                _carried.emplace_back(items->index(other));
    }
    Q_EMIT carriedChanged();
    carry(point);
}

void ListReorder::carry(const QPointF& point)
{
    if (_carried.empty())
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
    Q_EMIT placeChanged();
}

void ListReorder::drop()
{
    const auto carried = carriedIndices();
    const int place = std::min(_row * columns + _column, items ? items->count() : 0);
    cancel();
    const auto behind = std::ranges::lower_bound(carried, place);
    const int before = static_cast<int>(behind - carried.begin());
    const int first = place - before; // new index of the first dragged item
    const auto isThere = [&, next = first](int index) mutable { return index == next++; };
    if (std::ranges::all_of(carried, isThere))
        return;
    Q_EMIT aboutToMove();
    for (int i = before - 1; i >= 0; --i)
        items->move(carried[i], first + i);
    for (int i = before; i < static_cast<int>(carried.size()); ++i)
        items->move(carried[i], first + i);
    Q_EMIT moved();
}

void ListReorder::cancel()
{
    _carried.clear();
    _held = QPersistentModelIndex();
    _row = _column = 0;
    Q_EMIT carriedChanged();
}

bool ListReorder::isCarried(int index) const
{
    return std::ranges::any_of(_carried, [&](const auto& carried) { return carried.row() == index; });
}

std::vector<int> ListReorder::carriedIndices() const
{
    std::vector<int> indices;
    for (const auto& carried : _carried)
        if (carried.isValid()) // it may have been removed during the drag
            indices.push_back(carried.row());
    std::ranges::sort(indices);
    return indices;
}
