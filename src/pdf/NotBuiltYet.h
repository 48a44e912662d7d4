#pragma once

#include <framework/Errors.h>
#include <source_location>

// Stands where this room is still growing. The last one who needs it removes this file.
[[noreturn]] inline void notBuiltYet(std::source_location place = std::source_location::current())
{
    throw InvalidOperationError(QStringLiteral("Not built yet: %1").arg(QString::fromUtf8(place.function_name())));
}
