#pragma once

#include <QString>

namespace Debugging {

// Breaks into the debugger if the condition is true and a debugger is attached.
void breakIf(bool condition);

// Prints a line, but only in debug builds.
void write(const QString& message);

} // namespace Debugging
