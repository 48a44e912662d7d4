#pragma once

#include <framework/Errors.h>

// Functions that check arguments and preconditions, and throw an error if the check fails.
namespace Guard {

template <class T> void isNotNull(const T& pointer, const char* name)
{
    if (!pointer)
        throw MissingArgumentError(QString::fromUtf8(name));
}

void isNotNullOrWhiteSpace(const QString& text, const char* name,
    const QString& message = QStringLiteral("Must be a valid non-whitespace string."));
void isNotNullOrEmpty(const QString& text, const char* name,
    const QString& message = QStringLiteral("Must be a valid non-empty string."));

void isTrue(bool condition, const QString& message, const char* name = "");
void isInRange(bool condition, const char* name, const QString& message);
void isValid(bool condition, const QString& message);
void isNotNegative(
    double value, const char* name, const QString& message = QStringLiteral("Cannot be less than zero."));
void isPositive(double value, const char* name, const QString& message = QStringLiteral("Must be greater than zero."));
void isNotDisposed(bool isDisposed, const char* objectName,
    const QString& message = QStringLiteral("Cannot perform this operation. Object is already disposed."));

// Both bounds are included. NaN fails the check.
template <class T> void isBetween(T value, T min, T max, const char* name, const QString& message)
{
    if (!(value >= min) || !(value <= max))
        throw ArgumentOutOfRangeError(QString::fromUtf8(name), message, QString::number(value));
}

template <class T> void isBetween(T value, T min, T max, const char* name)
{
    if (!(value >= min) || !(value <= max))
        isBetween(value, min, max, name, QStringLiteral("Must be between %1 and %2").arg(min).arg(max));
}

template <class T> void isGreaterThanOrEqualTo(T value, T min, const char* name)
{
    if (!(value >= min))
        throw ArgumentOutOfRangeError(QString::fromUtf8(name),
            QStringLiteral("Must be greater than or equal to %1.").arg(min), QString::number(value));
}

template <class TOut, class TIn> TOut* ensureType(TIn* input, const QString& message)
{
    auto* output = dynamic_cast<TOut*>(input);
    isTrue(output != nullptr, message);
    return output;
}

void isBackgroundThread(const QString& message = QStringLiteral("Operation must be executed in a background thread."));
void isUIThread(const QString& message = QStringLiteral("Operation must be executed on the UI thread."));

} // namespace Guard
