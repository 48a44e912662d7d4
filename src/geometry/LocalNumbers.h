#pragma once

#include <QString>

// Numbers as the user's language writes them, for logs and labels. Text that is read back uses QString::number.
QString localNumber(double value);
QString localNumber(double value, int decimals);
