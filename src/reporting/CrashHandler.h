#pragma once

#include <QString>

// From now on the call stack of a program that a fatal signal ends is written into this file. The signal then ends it
// as ever. Answers what an earlier run has left there; empty: it did not crash.
QString handleCrashes(const QString& path);
