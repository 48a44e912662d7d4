#pragma once

#include <cmath>
#include <concepts>

// Whether two values count as equal. Unlike with ==, NaN equals NaN. Pointers are compared by identity. Values of types
// without == are never equal.
template <class T> bool isSameValue(const T& a, const T& b)
{
    if constexpr (std::floating_point<T>)
        return a == b || (std::isnan(a) && std::isnan(b));
    else if constexpr (std::equality_comparable<T>)
        return a == b;
    else
        return false;
}
