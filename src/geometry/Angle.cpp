#include <geometry/Angle.h>

#include <geometry/LocalNumbers.h>
#include <geometry/Point2D.h>

#include <numbers>

Angle Angle::fromLine(const Point2D& start, const Point2D& end)
{
    return (end - start).angle();
}

Angle Angle::fromVectors(const Point2D& vector1, const Point2D& vector2)
{
    return std::atan2(vector1.cross(vector2), vector1.dot(vector2));
}

Angle Angle::fromCorner(const Point2D& center, const Point2D& point1, const Point2D& point2)
{
    return fromVectors(point1 - center, point2 - center);
}

Angle Angle::fromShortest(Angle angle1, Angle angle2)
{
    const double difference = angle1.actual().radians - angle2.actual().radians;
    if (difference < -std::numbers::pi)
        return difference + tao;
    return difference > std::numbers::pi ? difference - tao : difference;
}

Angle Angle::actual() const
{
    const double remainder = std::fmod(radians, tao);
    return remainder < 0 ? remainder + tao : remainder;
}

Point2D Angle::unitPoint() const
{
    return {std::cos(radians), std::sin(radians)};
}

Angle Angle::snapTo(Angle interval) const
{
    const double step = interval.actual().radians;
    const double rest = std::fmod(std::abs(radians), step);
    const double snapped = rest < step / 2 ? std::abs(radians) - rest : std::abs(radians) + (step - rest);
    return std::copysign(snapped, radians);
}

QString Angle::toString() const
{
    return QStringLiteral("Angle: %1%2").arg(localNumber(degrees(), 3), degreeSymbol);
}
