#pragma once

#include <framework/Delay.h>

#include <QRandomGenerator>
#include <QUrl>

// Random values that are more than one call of QRandomGenerator::global().
namespace Randomize {

// The upper end is excluded.
inline double real(double min, double max)
{
    return QRandomGenerator::global()->generateDouble() * (max - min) + min;
}

// Both ends are included, here and below. %1 in the format is the number.
inline QString text(const QString& format, int min, int max)
{
    return format.arg(QRandomGenerator::global()->bounded(min, max + 1));
}

inline QUrl uri(const QString& format, int min, int max)
{
    return QUrl(text(format, min, max), QUrl::StrictMode);
}

inline Task<> delay(int minInMs, int maxInMs)
{
    return ::delay(std::chrono::milliseconds(QRandomGenerator::global()->bounded(minInMs, maxInMs + 1)));
}

} // namespace Randomize

// Any of the items; the type's default for an empty list.
template <class T> T selectRandom(const std::vector<T>& items)
{
    return items.empty() ? T{} : items[QRandomGenerator::global()->bounded(static_cast<int>(items.size()))];
}
