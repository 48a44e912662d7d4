#include <framework/Dates.h>

#include <cmath>

namespace {

bool isSame(const QDateTime& date, const QDateTime& other, double unitInMs)
{
    const auto unitOf = [&](const QDateTime& instant) {
        return std::floor(static_cast<double>(instant.toMSecsSinceEpoch()) / unitInMs);
    };
    return unitOf(date) == unitOf(other);
}

} // namespace

bool isSameDay(const QDateTime& date, const QDateTime& other)
{
    return isSame(date, other, 24 * 60 * 60'000.0);
}

bool isSameHour(const QDateTime& date, const QDateTime& other)
{
    return isSame(date, other, 60 * 60'000.0);
}

bool isSameMinute(const QDateTime& date, const QDateTime& other)
{
    return isSame(date, other, 60'000.0);
}

bool isSameSecond(const QDateTime& date, const QDateTime& other)
{
    return isSame(date, other, 1'000.0);
}

int daysBetween(const QDateTime& date, const QDateTime& other)
{
    return static_cast<int>(std::abs(date.toUTC().date().daysTo(other.toUTC().date())));
}
