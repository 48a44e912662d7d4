#pragma once

#include <framework/Guard.h>
#include <framework/SameValue.h>

#include <algorithm>
#include <iterator>
#include <vector>

// What the standard library lacks for lists and maps. Indices are int, as everywhere in the program.

template <class T> bool isAny(const T& value, std::initializer_list<T> expectedValues)
{
    return std::ranges::any_of(expectedValues, [&](const T& expected) { return isSameValue(expected, value); });
}

// −1 when no item satisfies the predicate.
template <class Items, class Predicate> int findIndex(const Items& items, Predicate predicate)
{
    const auto found = std::ranges::find_if(items, predicate);
    return found == std::ranges::end(items) ? -1 : static_cast<int>(std::distance(std::ranges::begin(items), found));
}

template <class Items> bool isValidIndex(const Items& items, int index)
{
    return index >= 0 && index < static_cast<int>(std::size(items));
}

// −1 for an empty list.
template <class Items> int nearestValidIndex(const Items& items, int index)
{
    return std::min(std::max(index, 0), static_cast<int>(std::size(items)) - 1);
}

// The item at an index that goes round: −1 is the last one, the list's size the first.
template <class T> const T& cyclicFind(const std::vector<T>& items, int index)
{
    Guard::isInRange(!items.empty(), "index", QStringLiteral("The list is empty."));
    const int count = static_cast<int>(items.size());
    return items[((index % count) + count) % count];
}

// False when an equal item is there already.
template <class T> bool addIfUnique(std::vector<T>& items, T item)
{
    if (std::ranges::find(items, item) != items.end())
        return false;
    items.push_back(std::move(item));
    return true;
}

// Removes for each of these the first item that is equal.
template <class T> void removeRange(std::vector<T>& items, const std::vector<T>& removed)
{
    for (const T& item : removed)
        if (const auto found = std::ranges::find(items, item); found != items.end())
            items.erase(found);
}

// Takes an item out of the list.
template <class T> T extract(std::vector<T>& items, int index)
{
    Guard::isBetween(index, 0, static_cast<int>(items.size()) - 1, "index");
    T item = std::move(items[index]);
    items.erase(items.begin() + index);
    return item;
}

// Takes out all that satisfy the predicate; both lists keep their order.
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

// The item then stands at `targetIndex`.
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

// Consecutive pieces of `count` items; the last one may be shorter.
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

// The indices of a list from a center outwards: center, center + 1, center − 1, center + 2, …
std::vector<int> oscillate(int count, int center);

// The value under the key; made and stored when there is none.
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

// An order by several criteria: the first that tells two items apart decides. Each is negative when the first item
// comes first. To sort with it: std::ranges::sort(items, comparer).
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
