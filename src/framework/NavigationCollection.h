#pragma once

#include <framework/Guard.h>

#include <optional>
#include <vector>

// History with a current entry, as for undo and redo, or for going back after a jump. A new entry replaces all entries
// after the current one.
template <class T> class NavigationCollection {
public:
    bool hasCurrent() const { return !_items.empty(); }
    const T& current() const
    {
        Guard::isValid(hasCurrent(), QStringLiteral("There is no current entry."));
        return _items[_current];
    }

    bool canGoBack() const { return _current > 0; }
    bool canGoForward() const { return _current + 1 < _items.size(); }

    // Entries before and after the current one, the nearest first.
    std::vector<T> history() const { return {_items.rend() - _current, _items.rend()}; }
    std::vector<T> future() const { return {_items.begin() + (hasCurrent() ? _current + 1 : 0), _items.end()}; }

    // Maximum number of entries; without a value, there is no limit. If there are more, the oldest ones are removed,
    // but never the current one or later ones. `push` checks the limit before it adds its entry, so there can be one
    // entry more.
    std::optional<quint32> maxCount() const { return _maxCount; }
    void setMaxCount(std::optional<quint32> maxCount)
    {
        _maxCount = maxCount;
        trimHistory();
    }

    void push(T newValue)
    {
        if (hasCurrent()) {
            clearFuture();
            trimHistory();
        }
        _items.push_back(std::move(newValue));
        _current = _items.size() - 1;
    }

    const T& goBack()
    {
        Guard::isValid(canGoBack(), QStringLiteral("Cannot go back"));
        return _items[--_current];
    }

    const T& goForward()
    {
        Guard::isValid(canGoForward(), QStringLiteral("Cannot go forward"));
        ++_current;
        trimHistory();
        return _items[_current];
    }

    // Removes all entries except the current one.
    void clear()
    {
        clearFuture();
        clearHistory();
    }
    void clearFuture()
    {
        if (hasCurrent())
            _items.erase(_items.begin() + _current + 1, _items.end());
    }
    void clearHistory() { dropOldest(_current); }

private:
    void trimHistory()
    {
        if (_maxCount && _items.size() > *_maxCount)
            dropOldest(std::min(_current, _items.size() - *_maxCount));
    }
    void dropOldest(std::size_t count)
    {
        _items.erase(_items.begin(), _items.begin() + count);
        _current -= count;
    }

    std::vector<T> _items;
    std::size_t _current = 0;
    std::optional<quint32> _maxCount;
};
