#pragma once

#include <cmath>
#include <concepts>

// The one question "did it change?": the value's own ==, with NaN equal to NaN; pointers by identity.
template <class T> bool isSameValue(const T& a, const T& b)
{
    if constexpr (std::floating_point<T>)
        return a == b || (std::isnan(a) && std::isnan(b));
    else if constexpr (std::equality_comparable<T>)
        return a == b;
    else
        return false;
}
