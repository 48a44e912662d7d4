#pragma once

#include <framework/Guard.h>

#include <memory>
#include <set>
#include <vector>

// Read-only set. If it is created from a shared set, it reflects later changes by the owner of that set.
template <class T> class ReadOnlySet {
public:
    ReadOnlySet() : ReadOnlySet(std::vector<T>()) { }
    explicit ReadOnlySet(std::shared_ptr<const std::set<T>> source) : _source(std::move(source))
    {
        Guard::isNotNull(_source, "source");
    }
    explicit ReadOnlySet(const std::vector<T>& items)
        : _source(std::make_shared<const std::set<T>>(items.begin(), items.end()))
    {
    }

    int count() const { return static_cast<int>(_source->size()); }
    bool contains(const T& item) const { return _source->contains(item); }
    // Ignores order and duplicates in `other`.
    bool setEquals(const std::vector<T>& other) const { return *_source == std::set<T>(other.begin(), other.end()); }

    bool operator==(const ReadOnlySet& other) const { return *_source == *other._source; }

    auto begin() const { return _source->begin(); }
    auto end() const { return _source->end(); }

private:
    std::shared_ptr<const std::set<T>> _source;
};
