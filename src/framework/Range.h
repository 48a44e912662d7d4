#pragma once

#include <framework/Numbers.h>

#include <QDebug>

// Range between two bounds, both included, such as page numbers or zoom scales. The constructor accepts the bounds in
// either order.
template <class T> class Range {
public:
    Range() = default;
    Range(T start, T end) : _min(isLess(start, end) ? start : end), _max(isLess(start, end) ? end : start) { }

    const T& min() const { return _min; }
    const T& max() const { return _max; }

    bool isBelow(const T& value) const { return isLess(value, _min); }
    bool isOver(const T& value) const { return isLess(_max, value); }
    bool isBetween(const T& value) const { return !isBelow(value) && !isOver(value); }
    // Whether the value is between the bounds, but not equal to one of them.
    bool isWithin(const T& value) const { return isLess(_min, value) && isLess(value, _max); }

    // Returns the nearest value in the range.
    T fitIn(const T& value) const { return fitInRange(value, _min, _max); }

    // Returns the smallest range that contains both.
    Range mergeWith(const Range& other) const
    {
        return {isLess(_min, other._min) ? _min : other._min, isLess(other._max, _max) ? _max : other._max};
    }

    QString toString() const
    {
        return QStringLiteral("%1: %2 - %3")
            .arg(QLatin1String(QMetaType::fromType<Range>().name()))
            .arg(_min)
            .arg(_max);
    }

    bool operator==(const Range&) const = default;

private:
    T _min{};
    T _max{};
};
