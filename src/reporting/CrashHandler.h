#pragma once

#include <QString>

// Installs a handler for fatal signals, which writes the call stack to this file before the signal ends the program.
// Returns the call stack of the previous run, or an empty string if that did not crash.
QString handleCrashes(const QString& path);
