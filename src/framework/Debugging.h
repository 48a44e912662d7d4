#pragma once

#include <QString>

// Aids for whoever is looking for a mistake.
namespace Debugging {

// Stops in the debugger, if one is attached.
void breakIf(bool condition);

// Shows a line to the developer: debug builds print it, others keep silent.
void write(const QString& message);

} // namespace Debugging
