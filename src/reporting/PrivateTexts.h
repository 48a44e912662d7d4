#pragma once

#include <QString>

// A log line without what it says of the user's files: the rest from the first absolute path on, and everything between
// quotation marks. What is logged on this device keeps them.
QString withoutPrivateTexts(QString line);
