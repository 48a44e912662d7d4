#pragma once

#include <framework/SameValue.h>
#include <geometry/Orientations.h>

#include <compare>
#include <QString>

struct Point2D;

// An angle in page space, where y points up: positive angles are counterclockwise. It may exceed a full turn.
struct Angle {
    static constexpr double tao = 6.283185307179586;
    static constexpr QChar degreeSymbol = u'°';

    double radians = 0;

    constexpr Angle() = default;
    constexpr Angle(double radians) : radians(radians) { }
    constexpr explicit Angle(PageRotation rotation) : radians(toRadians(-static_cast<double>(rotation))) { }

    static constexpr double toRadians(double degrees) { return degrees * 0.017453292519943295; }
    static constexpr double toDegrees(double radians) { return radians * 57.29577951308232; }
    static constexpr Angle fromDegrees(double degrees) { return toRadians(degrees); }

    static Angle fromLine(const Point2D& start, const Point2D& end);
    // The signed angle from the first vector to the second.
    static Angle fromVectors(const Point2D& vector1, const Point2D& vector2);
    static Angle fromCorner(const Point2D& center, const Point2D& point1, const Point2D& point2);
    // The smallest rotation from `angle2` to `angle1`.
    static Angle fromShortest(Angle angle1, Angle angle2);

    constexpr double degrees() const { return toDegrees(radians); }
    constexpr RotationDirection direction() const
    {
        return radians < 0 ? RotationDirection::Clockwise : RotationDirection::CounterClockwise;
    }
    // Removes full turns, and keeps the sign.
    Angle clamped() const { return std::fmod(radians, tao); }
    // Normalizes the angle to the range [0°, 360°).
    Angle actual() const;
    Point2D unitPoint() const;

    Angle addDegrees(double degrees) const { return fromDegrees(this->degrees() + degrees); }
    // Rounds to the nearest multiple of the interval, and halfway cases away from zero.
    Angle snapTo(Angle interval) const;

    constexpr Angle operator-() const { return -radians; }
    friend constexpr Angle operator+(Angle a, Angle b) { return a.radians + b.radians; }
    friend constexpr Angle operator-(Angle a, Angle b) { return a.radians - b.radians; }
    friend Angle operator%(Angle a, Angle b) { return std::fmod(a.radians, b.radians); }
    friend constexpr Angle operator*(Angle a, double factor) { return a.radians * factor; }
    friend constexpr Angle operator*(double factor, Angle a) { return a.radians * factor; }
    friend constexpr Angle operator/(Angle a, double divisor) { return a.radians / divisor; }
    // Products and quotients of two angles are calculated in degrees: 90° / 2° is 45°.
    friend constexpr Angle operator*(Angle a, Angle b) { return fromDegrees(a.degrees() * b.degrees()); }
    friend constexpr Angle operator/(Angle a, Angle b) { return fromDegrees(a.degrees() / b.degrees()); }

    bool operator==(const Angle& other) const { return isSameValue(radians, other.radians); }
    constexpr std::partial_ordering operator<=>(const Angle& other) const { return radians <=> other.radians; }
    bool equalTo(Angle other, double tolerance) const { return std::abs(radians - other.radians) <= tolerance; }

    QString toString() const;
};
