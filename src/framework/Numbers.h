#pragma once

#include <cmath>
#include <concepts>

// Whether `a` is less than `b`. NaN is less than every other number, and equal to itself.
template <class T> bool isLess(const T& a, const T& b)
{
    if constexpr (std::floating_point<T>)
        return a < b || (std::isnan(a) && !std::isnan(b));
    else
        return a < b;
}

// Both bounds are included.
template <class T> bool isBetween(const T& value, const T& min, const T& max)
{
    return !isLess(value, min) && !isLess(max, value);
}

template <class T> T fitInRange(const T& value, const T& min, const T& max)
{
    if (isLess(value, min))
        return min;
    return isLess(max, value) ? max : value;
}

// Like `fitInRange`, but accepts the bounds in either order.
template <class T> T clamp(const T& value, const T& bound, const T& otherBound)
{
    return isLess(otherBound, bound) ? fitInRange(value, otherBound, bound) : fitInRange(value, bound, otherBound);
}

// Whether the difference is at most `epsilon`, or, if `isRelative`, at most this fraction of the larger absolute value.
inline bool equalTo(double a, double b, double epsilon, bool isRelative = false)
{
    return std::abs(a - b) <= (isRelative ? epsilon * std::max(std::abs(a), std::abs(b)) : epsilon);
}

inline bool lessThanOrEqualTo(double value, double otherValue, double tolerance)
{
    return value <= otherValue || equalTo(value, otherValue, tolerance);
}

inline bool greaterThanOrEqualTo(double value, double otherValue, double tolerance)
{
    return value >= otherValue || equalTo(value, otherValue, tolerance);
}

inline bool isBetween(double value, double min, double max, double tolerance)
{
    return greaterThanOrEqualTo(value, min, tolerance) && lessThanOrEqualTo(value, max, tolerance);
}

// Returns the nearest multiple of the increment, or the larger one if two are equally near. For a negative value,
// returns the next multiple towards zero instead.
float snapTo(float value, float increment);
