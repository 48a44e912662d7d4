#pragma once

#include <QString>

// Formats numbers in the user's locale, for logs and labels. Use QString::number for text that will be parsed.
QString localNumber(double value);
QString localNumber(double value, int decimals);
