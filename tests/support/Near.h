#pragma once

#include <gmock/gmock.h>
#include <support/Printing.h>

// Compares with a tolerance for rounding errors.
MATCHER_P2(IsNear, expected, tolerance, "")
{
    if constexpr (requires { arg.equalTo(expected, tolerance); })
        return arg.equalTo(expected, tolerance);
    else
        return arg.equals(expected, tolerance);
}

inline auto isNear(const Point2D& expected, double tolerance = 1e-6)
{
    return IsNear(expected, tolerance);
}

inline auto isNear(const Rectangle2D& expected, double tolerance = 1e-6)
{
    return IsNear(expected, tolerance);
}
