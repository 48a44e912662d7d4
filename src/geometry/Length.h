#pragma once

#include <framework/SameValue.h>

#include <compare>
#include <QObject>
#include <QString>
#include <QtQml/qqmlregistration.h>

namespace LengthUnits {
Q_NAMESPACE
QML_NAMED_ELEMENT(LengthUnit)
enum class LengthUnit : qint32 {
    Meters = 0,
    Kilometers = 1,
    Decimeters = 2,
    Centimeters = 3,
    Millimeters = 4,
    Micrometers = 5,
    Nanometers = 6,
    Miles = 7,
    Yards = 8,
    Feet = 9,
    Inches = 10,
    Dips = 11,
    PostScriptPoints = 12,
};
Q_ENUM_NS(LengthUnit)
} // namespace LengthUnits
using LengthUnits::LengthUnit;

// A length on paper, stored in meters: `Length::from(5, LengthUnit::Millimeters).asPostScriptPoints()`.
class Length {
public:
    constexpr Length() = default;
    constexpr explicit Length(double meters) : _meters(meters) { }

    static Length from(double value, LengthUnit unit) { return Length(value * metersPer(unit)); }
    static Length fromMillimeters(double value) { return from(value, LengthUnit::Millimeters); }
    static Length fromPostScriptPoints(double value) { return from(value, LengthUnit::PostScriptPoints); }

    double as(LengthUnit unit) const { return _meters / metersPer(unit); }
    constexpr double asMeters() const { return _meters; }
    double asPostScriptPoints() const { return as(LengthUnit::PostScriptPoints); }

    static double convert(double value, LengthUnit unit, LengthUnit toUnit) { return from(value, unit).as(toUnit); }

    // The factors are rounded, but must not change, because lengths in existing files were calculated with them.
    static double metersPer(LengthUnit unit);

    friend Length operator+(Length a, Length b) { return Length(a._meters + b._meters); }
    friend Length operator-(Length a, Length b) { return Length(a._meters - b._meters); }
    friend Length operator*(Length a, Length b) { return Length(a._meters * b._meters); }
    friend Length operator*(Length a, double factor) { return Length(a._meters * factor); }
    friend Length operator*(double factor, Length a) { return Length(factor * a._meters); }
    friend Length operator/(Length a, Length b) { return Length(a._meters / b._meters); }
    friend Length operator/(Length a, double divisor) { return Length(a._meters / divisor); }
    Length operator-() const { return Length(-_meters); }

    bool operator==(const Length& other) const { return isSameValue(_meters, other._meters); }
    std::partial_ordering operator<=>(const Length& other) const { return _meters <=> other._meters; }

private:
    double _meters = 0;
};

QString toAbbreviation(LengthUnit unit);
