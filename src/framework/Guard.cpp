#include <framework/Guard.h>
#include <framework/Threads.h>

void Guard::isNotNullOrWhiteSpace(const QString& text, const char* name, const QString& message)
{
    isNotNullOrEmpty(text, name, message);
    isTrue(!text.trimmed().isEmpty(), message, name);
}

void Guard::isNotNullOrEmpty(const QString& text, const char* name, const QString& message)
{
    if (text.isNull())
        throw MissingArgumentError(QString::fromUtf8(name), message);
    isTrue(!text.isEmpty(), message, name);
}

void Guard::isTrue(bool condition, const QString& message, const char* name)
{
    if (!condition)
        throw ArgumentError(message, QString::fromUtf8(name));
}

void Guard::isInRange(bool condition, const char* name, const QString& message)
{
    if (!condition)
        throw ArgumentOutOfRangeError(QString::fromUtf8(name), message);
}

void Guard::isValid(bool condition, const QString& message)
{
    if (!condition)
        throw InvalidOperationError(message);
}

void Guard::isNotNegative(double value, const char* name, const QString& message)
{
    if (value < 0)
        throw ArgumentOutOfRangeError(QString::fromUtf8(name), message, QString::number(value));
}

void Guard::isPositive(double value, const char* name, const QString& message)
{
    if (value <= 0)
        throw ArgumentOutOfRangeError(QString::fromUtf8(name), message, QString::number(value));
}

void Guard::isNotDisposed(bool isDisposed, const char* objectName, const QString& message)
{
    if (isDisposed)
        throw ObjectDisposedError(QString::fromUtf8(objectName), message);
}

void Guard::isBackgroundThread(const QString& message)
{
    isValid(!isOnUiThread(), message);
}

void Guard::isUIThread(const QString& message)
{
    isValid(isOnUiThread(), message);
}
