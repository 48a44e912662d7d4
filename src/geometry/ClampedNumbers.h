#pragma once

#include <framework/Guard.h>

#include <limits>

// A non-negative number, such as a width or an area. Converts to and from plain numbers, and throws if the number is
// negative.
template <std::floating_point T> class NonNegative {
public:
    static constexpr T minValue = 0;
    static constexpr T maxValue = std::numeric_limits<T>::max();

    constexpr NonNegative() = default;
    constexpr NonNegative(T value) : _value(value)
    {
        if (!(value >= 0))
            Guard::isGreaterThanOrEqualTo(value, minValue, "value");
    }

    constexpr operator T() const { return _value; }

    // The nearest number that is allowed; 0 for a NaN.
    static constexpr NonNegative clamp(T value) { return value > 0 ? std::min(value, maxValue) : minValue; }

private:
    T _value = 0;
};

using UDouble = NonNegative<double>;
using UFloat = NonNegative<float>;

// A number from 0 to 1, such as an opacity, a color channel or a position along a line.
template <std::floating_point T> class UnitNumber {
public:
    constexpr UnitNumber() = default;
    constexpr UnitNumber(T value) : _value(value)
    {
        if (!(value >= 0 && value <= 1))
            Guard::isBetween(value, T(0), T(1), "value", QStringLiteral("Value must be between 0 and 1."));
    }

    constexpr operator T() const { return _value; }

    // The nearest number that is allowed; 0 for a NaN.
    static constexpr UnitNumber clamp(T value) { return value > 0 ? std::min(value, T(1)) : T(0); }

    // Converts a stored value that may be a fraction (0.5) or a percentage (50).
    static constexpr UnitNumber fromUnreliableValue(T value) { return clamp(value > 1 ? value / 100 : value); }

    static constexpr UnitNumber fromByteValue(quint8 value) { return T(value) / 255; }
    constexpr quint8 byteValue() const { return static_cast<quint8>(double(_value) * 255 + 0.5); }

private:
    T _value = 0;
};

using Proportion = UnitNumber<double>;
using ProportionF = UnitNumber<float>;
