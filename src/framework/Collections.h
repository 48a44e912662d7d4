#pragma once

#include <framework/Guard.h>
#include <framework/SameValue.h>

#include <algorithm>
#include <iterator>
#include <vector>

// Functions for lists and maps that are missing in the standard library. Indices are int, as everywhere in the program.

template <class T> bool isAny(const T& value, std::initializer_list<T> expectedValues)
{
    return std::ranges::any_of(expectedValues, [&](const T& expected) { return isSameValue(expected, value); });
}

// Returns −1 if no item satisfies the predicate.
template <class Items, class Predicate> int findIndex(const Items& items, Predicate predicate)
{
    const auto found = std::ranges::find_if(items, predicate);
    return found == std::ranges::end(items) ? -1 : static_cast<int>(std::distance(std::ranges::begin(items), found));
}

template <class Items> bool isValidIndex(const Items& items, int index)
{
    return index >= 0 && index < static_cast<int>(std::size(items));
}

// Returns −1 for an empty list.
template <class Items> int nearestValidIndex(const Items& items, int index)
{
    return std::min(std::max(index, 0), static_cast<int>(std::size(items)) - 1);
}

// Returns the item at an index that wraps around: −1 is the last item, and the size of the list is the first.
template <class T> const T& cyclicFind(const std::vector<T>& items, int index)
{
    Guard::isInRange(!items.empty(), "index", QStringLiteral("The list is empty."));
    const int count = static_cast<int>(items.size());
    return items[((index % count) + count) % count];
}

// Returns false if the list already contains an equal item.
template <class T> bool addIfUnique(std::vector<T>& items, T item)
{
    if (std::ranges::find(items, item) != items.end())
        return false;
    items.push_back(std::move(item));
    return true;
}

// For each item in `removed`, removes the first equal item from `items`.
template <class T> void removeRange(std::vector<T>& items, const std::vector<T>& removed)
{
    for (const T& item : removed)
        if (const auto found = std::ranges::find(items, item); found != items.end())
            items.erase(found);
}

template <class T> T extract(std::vector<T>& items, int index)
{
    Guard::isBetween(index, 0, static_cast<int>(items.size()) - 1, "index");
    T item = std::move(items[index]);
    items.erase(items.begin() + index);
    return item;
}

// Removes all items that satisfy the predicate, and returns them. Both lists keep their order.
template <class T, class Predicate>
    requires std::predicate<Predicate, const T&>
std::vector<T> extract(std::vector<T>& items, Predicate predicate)
{
    std::vector<T> extracted;
    std::erase_if(items, [&](const T& item) {
        const bool isExtracted = predicate(item);
        if (isExtracted)
            extracted.push_back(item);
        return isExtracted;
    });
    return extracted;
}

// `targetIndex` is the index of the item after the move.
template <class T> void moveItem(std::vector<T>& items, int sourceIndex, int targetIndex)
{
    const int last = static_cast<int>(items.size()) - 1;
    Guard::isBetween(sourceIndex, 0, last, "sourceIndex");
    Guard::isBetween(targetIndex, 0, last, "targetIndex");
    const auto source = items.begin() + sourceIndex;
    const auto target = items.begin() + targetIndex;
    if (source < target)
        std::rotate(source, source + 1, target + 1);
    else
        std::rotate(target, source, source + 1);
}

// Splits the list into chunks of `count` items. The last one may be shorter.
template <class T> std::vector<std::vector<T>> breakUp(const std::vector<T>& items, int count)
{
    Guard::isPositive(count, "count");
    std::vector<std::vector<T>> pieces;
    for (auto first = items.begin(); first != items.end();) {
        const auto end = first + std::min<std::ptrdiff_t>(count, items.end() - first);
        pieces.emplace_back(first, end);
        first = end;
    }
    return pieces;
}

// Returns the indices of a list, ordered by their distance from the center: center, center + 1, center − 1, …
std::vector<int> oscillate(int count, int center);

template <class Map, class Create>
typename Map::mapped_type& getOrCreate(Map& map, const typename Map::key_type& key, Create createFunction)
{
    const auto found = map.find(key);
    return found == map.end() ? map.emplace(key, createFunction()).first->second : found->second;
}

template <class Map>
typename Map::mapped_type getOrDefault(
    const Map& map, const typename Map::key_type& key, typename Map::mapped_type defaultValue = {})
{
    const auto found = map.find(key);
    return found == map.end() ? defaultValue : found->second;
}

// Compares items by several criteria. The first criterion in which two items differ decides. Each comparison function
// returns a negative number if its first argument comes first. To sort with it: std::ranges::sort(items, comparer).
template <class T> class GenericComparer {
public:
    using CompareFunction = std::function<int(const T&, const T&)>;

    explicit GenericComparer(std::vector<CompareFunction> comparisons) : _comparisons(std::move(comparisons)) { }

    int compare(const T& itemA, const T& itemB) const
    {
        for (const auto& comparison : _comparisons)
            if (const int order = comparison(itemA, itemB))
                return order;
        return 0;
    }
    bool operator()(const T& itemA, const T& itemB) const { return compare(itemA, itemB) < 0; }

private:
    std::vector<CompareFunction> _comparisons;
};
