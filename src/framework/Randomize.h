#pragma once

#include <framework/Delay.h>

#include <QRandomGenerator>
#include <QUrl>

// Shortcuts for values from QRandomGenerator::global().
namespace Randomize {

// `max` is excluded.
inline double real(double min, double max)
{
    return QRandomGenerator::global()->generateDouble() * (max - min) + min;
}

// Returns `format` with a random number in place of %1. Here and in the functions below, `max` is included.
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

// Returns a random item, or a default value if the list is empty.
template <class T> T selectRandom(const std::vector<T>& items)
{
    return items.empty() ? T{} : items[QRandomGenerator::global()->bounded(static_cast<int>(items.size()))];
}
