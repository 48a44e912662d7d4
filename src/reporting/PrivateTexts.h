#pragma once

#include <QString>

// A log line without what it says of the user's files: the rest from the first absolute path on, everything between
// quotation marks, and the title of a document. What is logged on this device keeps them.
QString withoutPrivateTexts(QString line);
