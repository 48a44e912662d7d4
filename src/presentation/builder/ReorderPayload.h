#pragma once

#include <framework/ObservableCollection.h>

// The result of dragging items in a list: the range that has changed, in its old and in its new order. Items are
// compared by identity.
template <class T> class ReorderPayload {
public:
    using Items = std::vector<std::shared_ptr<T>>;

    ReorderPayload() = default; // nothing moved
    // Takes the whole list in its old and in its new order.
    ReorderPayload(Items beforeReorder, Items afterReorder)
        : _beforeReorder(std::move(beforeReorder)), _afterReorder(std::move(afterReorder))
    {
        Guard::isTrue(_beforeReorder.size() == _afterReorder.size(),
            QStringLiteral("Before and after must contain the same number of items"));
        Guard::isTrue(!_beforeReorder.empty(), QStringLiteral("Must contain an item."), "beforeReorder");
        trim();
    }

    const Items& beforeReorder() const { return _beforeReorder; }
    const Items& afterReorder() const { return _afterReorder; }
    bool hasChange() const { return !_beforeReorder.empty(); }

    // Positions in the whole list, starting at 1. 0 if nothing was moved.
    int firstIndexChanged() const { return _firstIndexChanged; }
    int lastIndexChanged() const { return _lastIndexChanged; }

    // Applies the new order to `target`, another list of these items. Stops at the first item that is missing there.
    void reorder(ObservableCollection<std::shared_ptr<T>>& target) const;

private:
    void trim();

    Items _beforeReorder;
    Items _afterReorder;
    int _firstIndexChanged = 0;
    int _lastIndexChanged = 0;
};

template <class T> void ReorderPayload<T>::trim()
{
    const int count = static_cast<int>(_beforeReorder.size());
    int first = 0;
    while (first < count && _beforeReorder[first] == _afterReorder[first])
        ++first;
    int end = count;
    while (end > first && _beforeReorder[end - 1] == _afterReorder[end - 1])
        --end;
    for (Items* items : {&_beforeReorder, &_afterReorder}) {
        items->erase(items->begin() + end, items->end());
        items->erase(items->begin(), items->begin() + first);
    }
    if (hasChange()) {
        _firstIndexChanged = first + 1;
        _lastIndexChanged = end;
    }
}

template <class T> void ReorderPayload<T>::reorder(ObservableCollection<std::shared_ptr<T>>& target) const
{
    int index = hasChange() ? target.indexOf(_beforeReorder.front()) : -1;
    if (index < 0)
        return;
    for (const auto& item : _afterReorder) {
        const int current = target.indexOf(item);
        if (current < 0)
            return;
        target.move(current, index++);
    }
}
